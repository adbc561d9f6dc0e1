#pragma once

#include "platform/window.h"
#include "render/render_device.h"

namespace korvane {

// Half-transparent, with a white outline, over everything.
void drawScreenRectangle(RenderDevice& device, PixelPoint a, PixelPoint b);

// While one is dragged. That for vertices marks those which its release would select.
void drawRubberBand(RenderDevice& device);

// The line of "Artist Mesh", while it is drawn.
void drawLasso(RenderDevice& device);

} // namespace korvane
