// Which objects the user has left in the view. Only these are drawn and can be clicked.
#pragma once

#include "scene/scene.h"

namespace korvane {

bool isWorldObjectShown(int number);
bool isAddedObjectShown(int number);

// Whether the user has taken it out of the view, and so out of all pictures. These also have the
// deformable objects, which only the lit view shows. That view hides a room with all that is in it,
// and never a figure.
bool isWorldObjectHidden(int number);
bool isAddedObjectHidden(int number);

// Whether what is selected looks different from the rest. Scripts and the animation panel can
// switch that off for a play.
bool areSelectionMarksShown();

} // namespace korvane
