#include "scene/lifecycle.h"

#include <algorithm>

#include "core/light.h"
#include "core/precision.h"
#include "modelling/triangulation.h"
#include "scene/scene_device.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {

namespace {

using Colour4 = std::array<float, 4>;

Colour4 dimmed(const AmbientColours& colours) {
    Colour4 colour = colours.ambient;
    for (int k = 0; k < 3; ++k) colour[k] *= colours.factors[k];
    return colour;
}

void emptyLightmaps(Scene& scene) {
    scene.lightmapSize = renderAccuracyOption;
    static_cast<void>(createAmbientTexture(scene)); // this size always fits
}

void freeSceneObjects(Scene& scene, const NewSceneParts& parts) {
    if (parts.resetAddedObjects) clearObjects(scene, scene.addedObjects);
    if (parts.resetWorldObjects) clearObjects(scene, scene.worldObjects);
    if (parts.resetVegetals) scene.vegetals.clear();
    scene.lightingShown = scene.lightingComputed = false;
    scene.dayLightState = nullptr;
}

void removeLights(Scene& scene) {
    scene.lights.clear();
    giveLightsToDevice(scene);
}

void freeTextures(Scene& scene) {
    for (int slot = 0; slot < sceneTextureCount; ++slot) freeTextureSlot(scene, slot);
}

// The device of a start that is over must leave nothing for the next one, and keep its address.
void renew(RenderDevice& device) {
    releaseRenderDevice(device);
    std::destroy_at(&device);
    std::construct_at(&device);
}

} // namespace

void resetScene(Scene& scene, const NewSceneParts& parts) {
    if (beforeSceneIsEmptied) beforeSceneIsEmptied(scene);
    scene.ambientColor = defaultAmbientColor;
    forgetFailedTriangulations();
    emptyLightmaps(scene);
    freeSceneObjects(scene, parts);
    if (parts.resetLights) removeLights(scene);
    if (parts.resetTextures) freeTextures(scene);
    if (!scene.textureSlots[0].used) createWhiteTexture(scene, whiteTextureSize, 0);
}

void clearSceneForLoading(Scene& scene, bool clearTextures) {
    emptyLightmaps(scene);
    freeSceneObjects(scene, {});
    removeLights(scene);
    if (clearTextures) freeTextures(scene);
}

Result<void> resetSceneAtlas(LightmapAtlas& atlas, int lightmapSize,
                             const AmbientColours& colours) {
    constexpr int entriesOfCell = 8;
    const auto rgb = [](const Colour4& c) { return LightmapColour{c[0], c[1], c[2]}; };
    return resetLightmapAtlasTriple(
        atlas, lightmapSize, entriesOfCell,
        {rgb(colours.ambient), rgb(dimmed(colours)), rgb(colours.ambient)});
}

Result<void> createAmbientTexture(Scene& scene) {
    return createAmbientTexture(scene.renderDevice->lightmapAtlas, scene.lightmapSize,
                                {scene.ambientColor, scene.ambientFactors});
}

Result<void> createAmbientTexture(LightmapAtlas& atlas, int lightmapSize,
                                  const AmbientColours& light) {
    if (auto reset = resetSceneAtlas(atlas, lightmapSize, light); !reset) return reset;
    // Entry 0 is there. With seven more, the eight entries of every cell begin in the first lane.
    for (int i = 0; i < 7; ++i)
        if (const auto entry = allocateLightmapCellBlock(atlas); !entry) return entry.refusal();

    const Colour4 yellow{0.5f, 0.5f, 0, 1}, clear{};
    const Colour4 colours[]{light.ambient, dimmed(light), yellow, light.ambient,
                            clear,         clear,         clear,  clear};
    const size_t size = size_t(lightmapSize) * lightmapSize * 4;
    Bytes pixels(size);
    for (int entry = 0; entry < 8; ++entry) {
        for (size_t i = 0; i < size; ++i)
            pixels[i] = static_cast<uint8_t>(
                std::clamp<float>(i % 4 == 3 ? entry < 4 : colours[entry][i % 4], 0, 1) * 255);
        setLightmapEntryPixelsRGBA(atlas, entry, pixels);
    }
    return {};
}

void setScenePrecision(Scene& scene, bool high) {
    scene.highPrecision = high;
    precision = high ? highPrecisionEpsilons : precisionEpsilons;
}

void startWorld() {
    precision = {};
    renderAccuracyOption = 16;
    renew(theRenderDevice);
    renew(panelRenderDevice);
    theScene = Scene();
}

void endWorld() {
    if (beforeSceneIsEmptied) beforeSceneIsEmptied(theScene);
    theScene = Scene(); // before the device that its buffers were made with
    renew(panelRenderDevice);
    renew(theRenderDevice);
}

} // namespace korvane
