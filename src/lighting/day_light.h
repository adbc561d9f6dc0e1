// Whether the sun reaches a point: past the world objects, and through the crowns of the plants.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The first question after a file was opened builds the shadows of the day light; they stay until
// the scene is lit again.
bool isPointLit(Scene& scene, Vec3 point);

// From the place of the plant to its `shadowMap`: x along the rows and y down the columns, both
// from 0 to 1, and z along the light from where the plant begins.
Matrix4 toVegetalShadowMap(const Scene& scene, const Vegetal& plant);

} // namespace korvane
