// The mouse in the 3D view.
#pragma once

namespace korvane {

// One turn of the main loop: a drag turns the camera, a click makes the object under the pointer
// the current one.
void runViewEditTool();

} // namespace korvane
