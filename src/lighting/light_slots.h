// Which lights act on each world object. The first six of its `lightIndices` are its slots: the day
// light first, in the open air, then the point lights by their distance in links.
#pragma once

#include "scene/scene.h"

namespace korvane {

constexpr int lightSlotCount = 6;
constexpr int layeredSlotCount = 3; // the first slots, along whose shadows faces are cut
constexpr int32_t noLight = -1, dayLight = -666;

// Of the colours that a scene holds for its lights.
inline Vec3 rgbOf(const std::array<float, 4>& colour) { return {colour[0], colour[1], colour[2]}; }

// After `buildWorldObjectLinks`. Returns for each world object the lamps that found no slot.
std::vector<std::vector<int>> updateObjectBoundsAndLightCells(Scene& scene);

// The lamps that light no face at all, as `lightsFaces` tells, or not the room they stand in.
std::vector<int> findLampsLeftOut(const Scene& scene, const std::vector<bool>& lightsFaces);

// Within `maxDepth` links of the light's cell; from outside all rooms also every exterior.
std::vector<bool> markCellsReachedByLight(const Scene& scene, Vec3 light, int maxDepth);

// Whether its box lies within the radius, and not on another storey.
bool isCellNearLight(const Scene& scene, const Object& cell, Vec3 light, float radius);

// --- For programs on the engine. The modeller calls none of these. ---

// Both in one, from a cell of the caller's choice.
std::vector<bool> markCellsVisibleFromPoint(const Scene& scene, int cell, Vec3 point, float radius,
                                            int maxDepth);

} // namespace korvane
