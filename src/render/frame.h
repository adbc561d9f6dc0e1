// A frame of a render device: beginning, clearing, viewports, end. A lost 3D device comes back
// here.
#pragma once

#include "render/render_device.h"

namespace korvane {

// False when the frame is to be skipped, because the 3D device was lost or has just come back.
// Transforms and render modes do not come back with it: every paint sets what it needs.
bool beginRenderFrame(RenderDevice& device);

// Draws what still waits and selects the main picture again.
void endRenderFrame(RenderDevice& device);

// Shows the picture in the window. Nothing happens after a frame that was skipped.
void presentRenderFrame(RenderDevice& device);

void clearFrame(RenderDevice& device, uint32_t colour = 0); // else to black
void clearStencil(RenderDevice& device);

void setViewportFull(RenderDevice& device);
// The first column and row inside, and the first outside. What lies outside the target is cut off.
void setViewportRect(RenderDevice& device, int x0, int y0, int x1, int y1);

int getRenderTargetHeight(const RenderDevice& device);

} // namespace korvane
