#include "scene/slot_pairs.h"

#include "scene/bump_textures.h"

namespace korvane {

void freeTextureSlot(Scene& scene, int slot) {
    scene.textureSlots[slot] = {};
    scene.bumpMapSlots[slot] = {};
    using namespace textureSlots;
    for (const int first : {sceneTextures, tintedTextures, dayShadedTextures, bumpMaps,
                            displacementMaps, horizonMaps})
        releaseTextureSlot(scene.renderDevice->textureTable, first + slot);
}

std::optional<int> findFreeTextureSlot(const Scene& scene) {
    for (int slot = 0; slot < sceneTextureCount; ++slot)
        if (!scene.textureSlots[slot].used) return slot;
    return {};
}

void allocateLightmap(Scene& scene, int slot, uint32_t width, uint32_t height) {
    TextureSlot& bump = scene.bumpMapSlots[slot];
    if (bump.used) return;
    bump.pixels.assign(size_t(width) * height, 0);
    bump.width = width;
    bump.height = height;
    bump.used = true;
    buildLightmapTexture(scene, slot);
}

void allocateDefaultLightmap(Scene& scene, int slot) { allocateLightmap(scene, slot, 16, 16); }

void ensureLightmapsForTextures(Scene& scene) {
    for (int slot = 0; slot < sceneTextureCount; ++slot)
        if (scene.textureSlots[slot].used) allocateDefaultLightmap(scene, slot);
}

} // namespace korvane
