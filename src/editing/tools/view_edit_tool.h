// The mouse in the 3D view.
#pragma once

namespace korvane {

// One turn of the main loop: hands what the pointer did to the tool of the mode that is on.
void runViewEditTool();

} // namespace korvane
