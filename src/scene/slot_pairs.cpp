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

Result<void> checkSlotNumber(int slot) {
    if (slot >= 0 && slot < sceneTextureCount) return {};
    return refused("Textures have the numbers 0 to " + std::to_string(sceneTextureCount - 1) +
                   ", not " + std::to_string(slot) + ".");
}

std::optional<int> findFreeTextureSlot(const Scene& scene) {
    for (int slot = 0; slot < sceneTextureCount; ++slot)
        if (!scene.textureSlots[slot].used) return slot;
    return {};
}

int countTextureSlots(const Scene& scene) {
    return findFreeTextureSlot(scene).value_or(sceneTextureCount);
}

TextureSlot flatBumpMap(uint32_t width, uint32_t height) {
    TextureSlot bump;
    bump.pixels.assign(size_t(width) * height, 0);
    bump.width = width;
    bump.height = height;
    bump.used = true;
    return bump;
}

void allocateLightmap(Scene& scene, int slot, uint32_t width, uint32_t height) {
    if (scene.bumpMapSlots[slot].used) return;
    scene.bumpMapSlots[slot] = flatBumpMap(width, height);
    buildLightmapTexture(scene, slot);
}

void allocateDefaultLightmap(Scene& scene, int slot) {
    allocateLightmap(scene, slot, defaultBumpMapSide, defaultBumpMapSide);
}

void ensureLightmapsForTextures(Scene& scene) {
    for (int slot = 0; slot < sceneTextureCount; ++slot)
        if (scene.textureSlots[slot].used) allocateDefaultLightmap(scene, slot);
}

} // namespace korvane
