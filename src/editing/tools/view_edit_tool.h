// The mouse in the 3D view.
#pragma once

namespace korvane {

struct RenderDevice;

// One turn of the main loop: hands what the pointer did to the tool of the mode that is on.
void runViewEditTool();

// What that tool shows in the scene.
void drawViewEditTool(RenderDevice& device);

} // namespace korvane
