// Three clicks on vertices of the current or the second world object make a face of the current
// one. The right button drops the corners chosen so far.
#pragma once

#include "editing/tools/pointer.h"

namespace korvane {

struct RenderDevice;

void runFaceCreation(const PointerTurn& pointer);
void drawFaceCreation(RenderDevice& device); // the corners, and the vertex under the pointer

} // namespace korvane
