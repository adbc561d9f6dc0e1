// Three clicks on vertices of the current or the second world object make a face of the current
// one. The right button drops the corners chosen so far.
#pragma once

#include "editing/tools/pointer.h"

namespace korvane {

void runFaceCreation(const PointerTurn& pointer);

} // namespace korvane
