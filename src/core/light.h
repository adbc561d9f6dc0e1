// A lamp: light falls from one point to all sides. Those of a level are the `lights` of its scene.
#pragma once

#include "core/vector.h"

namespace korvane {

struct Light {
    Vec3 position, colour;
    float attenuation = 0; // what arrives is colour / (this * distance): 0.35 suits a hall
    float range = 0; // beyond which it lights nothing; nor does it beyond the scene's `lightRadius`

    bool operator==(const Light&) const = default;
};

// The colour that it casts on a surface.
Vec3 computeLightFalloff(const Light& light, Vec3 point, Vec3 normal);

// Its gleam for who looks along `sight`, where a surface throws its rays back along `reflected`.
Vec3 computeHighlight(const Light& light, Vec3 reflected, Vec3 sight);

} // namespace korvane
