// Where an object has its origin.
#pragma once

#include "editing/macro_language.h"

namespace korvane {

// These bake the rotation into the mesh and move the origin, while the object stays where it is: to
// the mean of the vertices, or the middle of their box. While vertices are edited, the first two go
// by the selected ones.
Result<void> centerPivot();
Result<void> boundPivot();
Result<void> applyTransformation();

// Moves the current world object until its selected vertex meets the nearest of the second.
Result<void> closeToSecondObject();

MacroWords pivotWords();

} // namespace korvane
