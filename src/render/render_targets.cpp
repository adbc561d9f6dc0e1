#include "render/render_targets.h"

#include <algorithm>

#include "render/frame.h"
#include "render/primitives.h"

namespace korvane {
namespace {

DeviceFormat firstOf(std::initializer_list<DeviceFormat> formats) {
    for (const DeviceFormat format : formats)
        if (deviceCaps().formats[format]) return format;
    return FMT_UNKNOWN;
}

bool targetExists(const RenderDevice& device) {
    return device.renderTarget == mainRenderTarget ||
           device.renderTargets[device.renderTarget - firstOffScreenTarget].texture;
}

} // namespace

void createRenderTargets(RenderDevice& device) {
    device.renderTargets = {};
    if (!device.renderTargetsEnabled) return;

    const DeviceFormat colour = firstOf({FMT_A8R8G8B8, FMT_X8R8G8B8, FMT_R8G8B8});
    const DeviceFormat depth = firstOf({FMT_D24S8, FMT_D32, FMT_D24X8, FMT_D16});
    for (int i = 0; i < device.renderTargetCount; ++i) {
        int& size = device.renderTargetSizes[i];
        size = std::min(size, device.settings.maxTextureSize);
        RenderTargetTexture& target = device.renderTargets[i];
        target = {DeviceTexture::createTarget(size, size, colour),
                  DeviceTexture::createTarget(size, size, depth)};
        if (!target.texture || !target.depth) {
            device.renderTargetsEnabled = false;
            device.renderTargets = {};
            return;
        }
    }
    for (int i = 0; i < device.renderTargetCount; ++i) {
        selectRenderTarget(device, firstOffScreenTarget + i);
        clearFrame(device);
    }
    selectRenderTarget(device, mainRenderTarget);
}

void selectRenderTarget(RenderDevice& device, int target) {
    flushQuadBatch(device);
    device.renderTarget = target;
    Device3d& d3d = *device.d3dDevice;
    if (target == mainRenderTarget) {
        d3d.setRenderTarget(nullptr);
        d3d.setDepthStencil(nullptr);
        applyViewport(device, device.savedMainViewport);
        return;
    }
    const int i = target - firstOffScreenTarget;
    d3d.setRenderTarget(device.renderTargets[i].texture);
    d3d.setDepthStencil(device.renderTargets[i].depth);
    const int size = device.renderTargetSizes[i];
    applyViewport(device, {0, 0, size, size});
}

void applyViewport(RenderDevice& device, DeviceViewport viewport) {
    if (!targetExists(device)) viewport = {}; // nothing reaches the main picture
    device.d3dDevice->setViewport(viewport);
    viewport = device.d3dDevice->viewport(); // cut to the target
    if (device.renderTarget == mainRenderTarget) device.savedMainViewport = viewport;

    // Whole halves: picking counts on them. The y axis stays as it is, like in viewMatrix.
    const int halfWidth = viewport.width / 2, halfHeight = viewport.height / 2;
    Matrix4& m = device.viewportMatrix;
    m = {};
    m(0, 0) = static_cast<float>(halfWidth);
    m(1, 1) = static_cast<float>(halfHeight);
    m(3, 0) = static_cast<float>(viewport.x + halfWidth);
    m(3, 1) = static_cast<float>(viewport.y + halfHeight);
}

} // namespace korvane
