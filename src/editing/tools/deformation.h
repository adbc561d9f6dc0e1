// Curves or stretches the current object, more and more along one of its axes. While the right
// button is held, the amount is the pointer's distance from the middle of the view.
#pragma once

#include "editing/tools/pointer.h"
#include "platform/result.h"

namespace korvane {

enum class Deformation { curve, stretch };

// Axes are 0 to 2. Switches off when the mode runs along that axis, else on or over to it.
Result<void> toggleDeformation(Deformation kind, int axis);

// Space changes ends, Ctrl and Shift leave out the horizontal and the vertical amount, and the left
// button makes the present shape the one to start from. Another current object ends the mode.
void runDeformation(const PointerTurn& pointer);

} // namespace korvane
