#include "app/editor_textures.h"

#include <algorithm>
#include <cmath>

#include "core/vector.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/environment_maps.h"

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

PixelImage plainSky() {
    PixelImage sky;
    sky.width = 3;
    sky.height = 4;
    for (int i = 0; i < 12; ++i) sky.pixels.insert(sky.pixels.end(), {150, 175, 205, 255});
    return sky;
}

} // namespace

Result<void> loadEnvironment() {
    constexpr int size = environmentMapSize, alpha = environmentMapAlpha;
    auto maps = buildEnvironmentMaps(size, programFolder() + "/Data/Environments/env.png", alpha);
    environmentMaps = maps ? std::move(*maps) : mapEnvironment(size, plainSky(), alpha);
    return maps ? Result<void>() : maps.refusal();
}

void createEditorTextures(RenderDevice& device) {
    const auto solid = [](Pixel colour) { return [colour](int, int) { return colour; }; };
    setRenderMode(device, texturesWithMips);
    createTexture(device, textureSlots::white, 32, opaqueTexture, solid({255, 255, 255, 255}));
    setRenderMode(device, texturesClamped);
    createTexture(device, textureSlots::halo, 128, alphaTexture, haloSpot);
    createTexture(device, textureSlots::bumpFalloff, 256, opaqueTexture, falloff);
    createTexture(device, textureSlots::bumpVectors, 256, opaqueTexture, sphereNormal);
    setRenderMode(device, texturesRepeated);
    for (int axis = 0; axis < 3; ++axis) {
        Pixel colour{0, 0, 0, 255};
        colour[axis] = 255;
        createTexture(device, textureSlots::axisColours + axis, 16, opaqueTexture, solid(colour));
    }
    uploadEnvironmentMaps(device);
    buildPanelBackgroundTexture(device);
}

void buildPanelBackgroundTexture(RenderDevice& device) {
    constexpr int size = 512;
    createTexture(device, textureSlots::panelBackground, size, opaqueTexture, [](int, int y) {
        const float white = 1 - float(y) / (2 * size);
        const auto blend = [&](int colour) { return float(colour) * (1 - white) + 255 * white; };
        return Pixel{blend(settings.panelColorR), blend(settings.panelColorG),
                     blend(settings.panelColorB), 255};
    });
}

} // namespace korvane
