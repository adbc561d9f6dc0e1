// The plants of a scene. Those that grow the same share their meshes, so a wood costs little more
// than one tree.
#pragma once

#include <vector>

#include "scene/scene.h"

namespace korvane {

// Grows the plant unless it brings its meshes. Gives its number, or why it cannot be grown or has
// no room.
Result<int> appendVegetal(Scene& scene, Vegetal vegetal);

// All anew from their parameters, on all cores. One that is too large is left without meshes.
// Swaying plants are for programs that move them by `distortAngles`.
void growVegetals(std::vector<Vegetal>& vegetals, bool areSwaying = false);

} // namespace korvane
