// Whether the sun reaches a point: past the world objects, and through the crowns of the plants.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The first question after a file was opened builds the shadows of the day light; they stay until
// the scene is lit again.
bool isPointLit(Scene& scene, Vec3 point);

// The picture that stands for a plant in its shadow, and the point from which that is thrown. The
// columns of `Vegetal::shadowMap` follow one another along `alongU`, the rows along `alongV`.
struct VegetalShadowQuad {
    Vec3 light;
    Vec3 corner, alongU, alongV;
};
VegetalShadowQuad findVegetalShadowQuad(const Scene& scene, const Vegetal& plant);

} // namespace korvane
