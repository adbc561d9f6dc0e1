// Moving shadows. Shadow volumes (Crow, 1977) are counted into the stencil (Heidmann, 1991), and
// where it is not 0, what the light has reached is drawn again without it. Only the first light of
// a cell throws them. Nothing happens on a device without a stencil.
//
//     drawShadowVolume(device, volume, placement, light);
//     redrawCellsInShadow(image, cellsThatItFallsOn);
//     clearStencil(device);
#pragma once

#include <functional>
#include <span>

#include "lighting/draw/scene_image.h"

namespace korvane {

// A volume must go farther than its light: it ends flat, and in its middle sooner than at its
// edges. Behind a wall there is no light that it could take away.
constexpr float longestShadow = 100;

// From a light of the device. Changes nothing but the stencil.
void drawShadowVolume(RenderDevice& device, VertexBufferContainer& volume, const Matrix4& placement,
                      int light, float length = longestShadow);

// Each without its first light, by the numbers of the world objects. Of blended parts only mirrors.
void redrawCellsInShadow(const SceneImage& image, std::span<const int> cells);

// Of one thing that moves, on the cells in view that it reaches and of which this is the first
// light. `drawVolume` counts it into the stencil.
struct ShadowCaster {
    Vec3 position;
    float radius;
    Vec3 light;
};
void drawShadowOnCells(const SceneImage& image, int light, const ShadowCaster& caster,
                       const std::function<void()>& drawVolume);

// Of all added objects, on the cells and on one another.
void drawStencilShadows(const SceneImage& image);

} // namespace korvane
