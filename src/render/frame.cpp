#include "render/frame.h"

#include "render/primitives.h"
#include "render/render_targets.h"

namespace korvane {

bool beginRenderFrame(RenderDevice& device) {
    device.frameVertexCount = device.frameTriangleCount = 0;
    device.frameBegun = false;
    if (!device.d3dDevice) return false;

    const DeviceStatus status = device.d3dDevice->testCooperativeLevel();
    if (status == DeviceStatus::deviceNotReset) resetRenderDevice(device);
    return device.frameBegun = status == DeviceStatus::ok;
}

void endRenderFrame(RenderDevice& device) {
    if (!device.frameBegun) return;
    flushQuadBatch(device);
    if (device.renderTarget != mainRenderTarget) selectRenderTarget(device, mainRenderTarget);
}

void presentRenderFrame(RenderDevice& device) {
    if (device.frameBegun) device.d3dDevice->present();
}

void clearFrame(RenderDevice& device, uint32_t colour) {
    flushQuadBatch(device);
    Device3d& d3d = *device.d3dDevice;
    d3d.clear(CLEAR_TARGET | CLEAR_ZBUFFER | (device.hasStencil ? CLEAR_STENCIL : 0), colour);
    for (const int stage : {0, 1}) {
        const uint32_t operation = stage == 0 ? TOP_MODULATE : TOP_DISABLE;
        const uint32_t second = stage == 0 ? TA_DIFFUSE : TA_CURRENT;
        d3d.setTextureStageState(stage, TSS_COLOROP, operation);
        d3d.setTextureStageState(stage, TSS_COLORARG1, TA_TEXTURE);
        d3d.setTextureStageState(stage, TSS_COLORARG2, second);
        d3d.setTextureStageState(stage, TSS_ALPHAOP, operation);
        d3d.setTextureStageState(stage, TSS_ALPHAARG1, TA_TEXTURE);
        d3d.setTextureStageState(stage, TSS_ALPHAARG2, second);
    }
}

void clearStencil(RenderDevice& device) {
    if (!device.hasStencil) return;
    flushQuadBatch(device);
    device.d3dDevice->clear(CLEAR_STENCIL);
}

void setViewportFull(RenderDevice& device) {
    setViewportRect(device, 0, 0, device.width, device.height);
}

void setViewportRect(RenderDevice& device, int x0, int y0, int x1, int y1) {
    flushQuadBatch(device);
    applyViewport(device, {x0, y0, x1 - x0, y1 - y0});
}

int getRenderTargetHeight(const RenderDevice& device) {
    return device.renderTarget == mainRenderTarget
               ? device.height
               : device.renderTargetSizes[device.renderTarget - firstOffScreenTarget];
}

} // namespace korvane
