#include "scene/scene_device.h"

#include <algorithm>

#include "core/light.h"
#include "platform/files.h"
#include "render/draw_container.h"
#include "render/lights.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/environment_maps.h"
#include "scene/scene.h"

namespace korvane {
namespace {

using Pixel = std::array<float, 4>; // cut to bytes

template <class PixelAt>
void createTexture(RenderDevice& device, int slot, int size, int flags, PixelAt pixelAt) {
    Bytes pixels;
    pixels.reserve(size_t(size) * size * 4);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            for (const float channel : pixelAt(x, y)) pixels.push_back(uint8_t(channel));
    createTextureFromPixels(device, flags, slot, size, size, {pixels, size, size});
}

Pixel white(int, int) { return {255, 255, 255, 255}; }

Pixel flatRelief(int, int) { return {128, 128, 255, 128}; }

Pixel falloff(int x, int y) {
    const float light =
        255 * std::max(0.0f, 1 - lengthVec2({float(x - 128), float(y - 128)}) / 128);
    return {light, light, light, 255};
}

Pixel sphereNormal(int x, int y) {
    const Vec3 normal = normalizeVec3({float(128 - x), float(128 - y), 128});
    return {127 * normal.x + 128, 127 * normal.y + 128, 127 * normal.z + 128, 255};
}

Pixel haloSpot(int x, int y) {
    const float light = 1 - std::min(1.0f, lengthVec2({float(x - 64), float(y - 64)}) / 64);
    return {255 * light, 255 * light, 255 * light, 255 * light * light};
}

EnvironmentMaps plainEnvironment() {
    PixelImage sky;
    sky.width = 3;
    sky.height = 4;
    for (int i = 0; i < 12; ++i) sky.pixels.insert(sky.pixels.end(), {150, 175, 205, 255});
    return mapEnvironment(environmentMapSize, std::move(sky), environmentMapAlpha);
}

// Shadows need a stencil buffer; mirrors, glass and glow are drawn into pictures of their own.
void describeSceneDevice(RenderDevice& device) {
    device.hasStencil = true;
    device.nearPlane = sceneNearPlane;
    device.farPlane = 100000;
    device.renderTargetSizes = {128, 128, 512, 512, 512, 512, 512, 512, 256, 256};
    setRenderMode(device, offScreenTargetsUpTo(firstOffScreenTarget + 7));
    setRenderMode(device, mirrorSecondTexture); // objects have their environment there
}

} // namespace

Result<void> loadEnvironment() {
    auto maps = buildEnvironmentMaps(
        environmentMapSize, programFolder() + "/Data/Environments/env.png", environmentMapAlpha);
    environmentMaps = maps ? std::move(*maps) : plainEnvironment();
    return maps ? Result<void>() : maps.refusal();
}

Result<void> openSceneDevice(RenderDevice& device, int width, int height) {
    describeSceneDevice(device);
    if (auto made = initRenderDevice(device, width, height); !made) return made;
    setRenderMode(device, texturesWithMips);
    createTexture(device, textureSlots::white, 32, opaqueTexture, white);
    createTexture(device, flatReliefSlot, 1, alphaTexture, flatRelief);
    setRenderMode(device, texturesClamped);
    createTexture(device, textureSlots::halo, 128, alphaTexture, haloSpot);
    createTexture(device, textureSlots::bumpFalloff, 256, opaqueTexture, falloff);
    createTexture(device, textureSlots::bumpVectors, 256, opaqueTexture, sphereNormal);
    setRenderMode(device, texturesRepeated);
    if (environmentMaps.size == 0) environmentMaps = plainEnvironment();
    uploadEnvironmentMaps(device);
    return {};
}

void giveLightsToDevice(const Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    const int count = std::min(scene.lightCount(), maxRenderLights);
    for (int i = 0; i < count; ++i) {
        const Light& light = scene.lights[i];
        setPointLight(device, i, light.position, light.colour, light.attenuation, light.range);
    }
    for (int gone = count; gone < device.lightCount; ++gone) applyLight(device, gone);
    device.lightCount = count;
}

} // namespace korvane
