// Added objects in the light of the sun or of their cell: with bumps, with an environment map, or
// as glass. They keep the depth bias and the stencil test that are set.
#pragma once

#include "lighting/draw/scene_image.h"
#include "lighting/light_slots.h"

namespace korvane {

// By up to two lights of the device; a number below 0 is none.
using LightPair = std::array<int, 2>;

// The first two lamps that reach the walls of a cell: others stand next door.
LightPair lampsOf(const SceneObject& cell);

// Walls throw back a part of all the light that reaches them.
Vec3 lightFromWalls(const SceneImage& image, Vec3 place, std::span<const int32_t> lamps);

// From all sides.
Vec3 softLightOn(const SceneImage& image, const PlacedObject& placed);

// Whether the sun falls on a part of a figure in a cell whose walls take it: through a window, or
// where no roof is.
bool standsInSun(const SceneImage& image, int cell, const Object& figure, const Matrix4& placement);

void drawInLights(const SceneImage& image, const PlacedObject& placed, LightPair lights,
                  Vec3 ambient);

// By one light of the device, in the full ambient light. Programs may leave out the light with
// `noLight`: then an environment map takes the colours of its glow.
void drawAddedObjectPhong(const SceneImage& image, const PlacedObject& placed, int light);

// By the lamps of its cell, in half the ambient light.
void drawAddedObjectPhongCellLit(const SceneImage& image, const PlacedObject& placed,
                                 int excludedLight = noLight);

// By the one or the other. `excludedLight` may be `dayLight`. Glass takes neither, and ends in the
// base state.
void drawAddedObject(const SceneImage& image, const PlacedObject& placed,
                     int excludedLight = noLight);

// The spare light of the device, as a lamp that stands for the sun. Gives its number.
int placeSunLight(const Scene& scene, Vec3 position, float distance, float attenuation = 0.1f);

} // namespace korvane
