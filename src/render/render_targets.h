// Off-screen targets, and which target is drawn into.
#pragma once

#include "render/render_device.h"

namespace korvane {

// Anew, and black. When one cannot be made, the device works without any.
void createRenderTargets(RenderDevice& device);

// mainRenderTarget, or firstOffScreenTarget + i. With a target that does not exist, all drawing and
// clearing is dropped until another is selected.
void selectRenderTarget(RenderDevice& device, int target);

// Also updates the matrix that leads to pixels.
void applyViewport(RenderDevice& device, DeviceViewport viewport);

} // namespace korvane
