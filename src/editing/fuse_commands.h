// Make one world object of several, without cutting. Every face stays where it is and shows the
// same side; the result is of the kind of a room. Objects with morph frames are refused.
#pragma once

#include <vector>

#include "editing/macro_language.h"
#include "scene/scene.h"

namespace korvane {

// The second object goes into the current one. The pivot comes to the mean of all vertices, or to
// that of the one with bones, which the result takes over; those of the second when both have some.
Result<void> mergeWithSecondObject();

// The same, but the pivot stays.
Result<void> addToSelected();

// All selected ones become a new object, with its pivot in the middle of its box.
Result<void> fuseSelectedObjects();

MacroWords fuseWords();

// While a panel's script runs for one selected object after the other, these are all of them: only
// the one whose turn it is has its mark, but the first two commands need the second object too.
inline std::vector<const SceneObject*> selectedInTurn;

} // namespace korvane
