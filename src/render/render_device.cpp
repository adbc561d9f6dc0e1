#include "render/render_device.h"

#include <algorithm>

#include "render/frame.h"
#include "render/lights.h"
#include "render/render_log.h"
#include "render/render_targets.h"

namespace korvane {
namespace {

DeviceFormat chooseDepthFormat(RenderDevice& device) {
    const auto& formats = deviceCaps().formats;
    device.hasStencil = device.hasStencil && formats[FMT_D24S8];
    if (device.hasStencil) return FMT_D24S8;
    for (const DeviceFormat format : {FMT_D32, FMT_D24X8, FMT_D16})
        if (formats[format]) return format;
    return FMT_UNKNOWN;
}

void createBasicContainers(RenderDevice& device) {
    constexpr int size = 20000; // vertices, and indices
    constexpr uint32_t flags[]{
        withColour, withAlpha | uvFromVertices, withColour | withUv | uvFromVertices,
        withColour | withUv | uvFromVertices | withLightmap | withSecondLightmap};
    for (size_t i = 0; i < device.basicContainers.size(); ++i) {
        VertexBufferContainer& container = device.basicContainers[i];
        container.flags = flags[i];
        createVertexBufferContainer(container, size, size);
    }
}

// What the render device counts on, where the 3D device starts otherwise.
void setFirstStates(RenderDevice& device) {
    Device3d& d3d = *device.d3dDevice;
    d3d.setRenderState(RS_LIGHTING, 0);
    for (const int sampler : {0, 1}) {
        d3d.setSamplerState(sampler, SAMP_MAGFILTER, TEXF_LINEAR);
        d3d.setSamplerState(sampler, SAMP_MINFILTER, TEXF_LINEAR);
        d3d.setSamplerState(sampler, SAMP_MIPFILTER, TEXF_NONE);
    }
    device.renderTarget = mainRenderTarget;
    device.depthOnly = false;
    writeRenderLog("get viewport");
    setViewportFull(device);
    writeRenderLog("secondary surface");
    createRenderTargets(device);
}

const char* describe(DeviceStatus status) {
    switch (status) {
    case DeviceStatus::driverInternalError: return "drvier error";
    case DeviceStatus::invalidCall: return "invalid call";
    case DeviceStatus::outOfVideoMemory: return "memory";
    case DeviceStatus::deviceLost: return "lost";
    default: return "";
    }
}

} // namespace

Result<void> initRenderDevice(RenderDevice& device, int width, int height) {
    writeRenderLog("settings");
    // A window that is folded away has no pixels.
    device.width = std::max(width, 1);
    device.height = std::max(height, 1);
    if (device.d3dDevice) {
        if (device.d3dDevice->testCooperativeLevel() != DeviceStatus::ok)
            return refused("the 3D device is lost at the moment");
        const DeviceStatus status = resetRenderDevice(device);
        if (status != DeviceStatus::ok)
            return refused(std::string("the 3D device refuses the new size: ") + describe(status));
        writeRenderLog("success");
        return {};
    }

    writeRenderLog("check"); // the graphics card is asked what it offers
    RenderSettings& settings = device.settings;
    settings.maxTextureSize = deviceCaps().maxTextureWidth;
    settings.twoSidedStencil = deviceCaps().twoSidedStencil;
    settings.pixelShaders2 = deviceCaps().pixelShaderVersion >= 0x0200;
    if (settings.effectShaders != 0)
        settings.effectsRun = deviceCaps().vertexShaderVersion >= 0x0101;
    writeRenderLog("stencil buffer");
    const DeviceFormat depth = chooseDepthFormat(device);
    writeRenderLog("create");
    auto created = Device3d::create(
        {.window = device.window, .width = device.width, .height = device.height, .depth = depth});
    if (!created) {
        writeRenderLog("PLANTAGE");
        return created.refusal();
    }
    device.d3dDevice = *created;
    writeRenderLog("vb shadow");
    createBasicContainers(device);
    for (RenderLight& light : device.renderLights) light.lightUsed = light.enabled = false;
    writeRenderLog("ok");
    setFirstStates(device);
    writeRenderLog("success");
    return {};
}

DeviceStatus resetRenderDevice(RenderDevice& device) {
    writeRenderLog("on lost device");
    for (const BuiltinEffect& each : device.builtinEffects)
        if (each.effect) each.effect->onLostDevice(); // the old targets are among their textures
    writeRenderLog("reset");
    const DeviceStatus status = device.d3dDevice->reset(device.width, device.height);
    if (status != DeviceStatus::ok) {
        writeRenderLog("ERROR");
        writeRenderLog(describe(status));
    }
    setFirstStates(device);
    restoreLights(device);
    return status;
}

void releaseRenderDevice(RenderDevice& device) {
    writeRenderLog("free video");
    device.frameBegun = false;
    device.quadBatch.clear();
    device.lineBatch.clear();
    device.basicContainers = {};
    device.builtinEffects = {};
    device.blendPixelShader = nullptr;
    writeRenderLog("textures & lightmaps");
    releaseLightmapPages(device.lightmapAtlas);
    device.textureTable.slots.clear();
    writeRenderLog("surface secondary");
    device.renderTargets = {};
    writeRenderLog("D3D device");
    device.d3dDevice = nullptr;
}

} // namespace korvane
