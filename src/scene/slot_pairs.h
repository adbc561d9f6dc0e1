// Texture slots and the bump maps that belong to them, from the first use to the release.
#pragma once

#include <optional>

#include "scene/scene.h"

namespace korvane {

// Frees both of the pair, with their device textures.
void freeTextureSlot(Scene& scene, int slot);

// Whether there is a pair of that number.
Result<void> checkSlotNumber(int slot);

// None when all are in use.
std::optional<int> findFreeTextureSlot(const Scene& scene);

// Flat bump maps. One that is there already stays.
constexpr uint32_t defaultBumpMapSide = 16;
TextureSlot flatBumpMap(uint32_t width = defaultBumpMapSide, uint32_t height = defaultBumpMapSide);
void allocateLightmap(Scene& scene, int slot, uint32_t width, uint32_t height);
void allocateDefaultLightmap(Scene& scene, int slot);
void ensureLightmapsForTextures(Scene& scene); // every texture gets one

// --- For programs on the engine. The modeller calls none of these. ---

// Those before the first free slot.
int countTextureSlots(const Scene& scene);

} // namespace korvane
