// What a face is like where a ray has met it. Textures repeat. Texture -1 is white, as in the view;
// any other number without a picture is black and clear.
#pragma once

#include <array>
#include <cstdint>

#include "ray_caster/ray_cast_scene.h"

namespace korvane {

using TracedColour = std::array<int, 3>; // R, G, B; a highlight may lie above 255

struct TextureSample {
    TracedColour colour{};
    int alpha = 0;
};

struct HitSurface {
    const PosedObject& object;
    const Face& face;
    Vec2 uv;
    Vec3 normal; // of the side that is seen, without the bumps
    int texture, bump;
};

HitSurface surfaceOfHit(const RayCastScene& scene, const SceneHit& hit);

// Between the four nearest texels.
TextureSample sampleTexture(const Scene& scene, int texture, Vec2 uv);

// Of the nearest texel. The point lies in the space of the plant's mesh.
int texelAlphaAtHit(const Scene& scene, const PosedObject& plantLevel, uint32_t face, Vec3 point);

// The normal for the lights, and the softer one of the picture of normals.
Vec3 bumpedNormal(const Scene& scene, const HitSurface& surface);
Vec3 softlyBumpedNormal(const Scene& scene, const HitSurface& surface);

// What the second texture of a shiny object adds for somebody at `viewer`.
TracedColour sampleEnvironmentTexture(const RayCastScene& scene, const SceneHit& hit,
                                      const HitSurface& surface, Vec3 viewer);

} // namespace korvane
