// What the lighting has laid on the world objects: the shadows of plants, and the pictures of
// projectors. Both lie in the world, and stay behind when their object moves.
#pragma once

#include <span>

#include "lighting/draw/scene_image.h"

namespace korvane {

void renderVegetalShadowPass(const SceneImage& image, std::span<const PlacedCell> cells,
                             Receivers receivers);

// The pictures of projectors. Mid grey changes nothing, white doubles the light.
void renderLightmapPass(const SceneImage& image, std::span<const PlacedCell> cells,
                        Receivers receivers);

} // namespace korvane
