// Which objects the user has left in the view, by their kinds and by how high they lie. Only these
// are drawn and can be clicked, in the editor's view, in the lit one and in a play.
#pragma once

#include <vector>

#include "scene/scene.h"

namespace korvane {

bool isWorldObjectShown(int number);
bool isAddedObjectShown(int number);

// The others, marked by the numbers of the world objects and then of the added ones. All pictures
// leave them out. These also have the deformable objects, which only the lit view shows.
std::vector<bool> hiddenObjects();

// Whether what is selected looks different from the rest. Scripts and the animation panel can
// switch that off for a play.
bool areSelectionMarksShown();

} // namespace korvane
