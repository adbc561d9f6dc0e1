// The bright spot that stands for a light.
#pragma once

#include <optional>

#include "render/render_device.h"

namespace korvane {

struct Halo {
    Vec2 middle;
    float radius = 0; // pixels
};

// With the blending and depth test that are set. `radius` is in pixels at a distance of 1. It lies
// a little `nearer` than the place, so that the lamp around it does not hide it. Nothing is drawn
// behind the eye.
std::optional<Halo> drawHalo(RenderDevice& device, Vec3 place, float radius, float nearer);

} // namespace korvane
