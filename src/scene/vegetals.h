// The plants of a scene. Those that grow the same share their meshes, so a wood costs little more
// than one tree.
#pragma once

#include <algorithm>
#include <vector>

#include "scene/scene.h"

namespace korvane {

// Grows the plant unless it brings its meshes. Gives its number, or why it cannot be grown or has
// no room.
Result<int> appendVegetal(Scene& scene, Vegetal vegetal);

// All anew from their parameters, on all cores. One that is too large is left without meshes.
// Swaying plants are for programs that move them by `distortAngles`.
void growVegetals(std::vector<Vegetal>& vegetals, bool areSwaying = false);

// From here on a plant has leaves. Its last level has nothing else, also where `leafLevel` lies
// beyond it.
inline int firstLeafLevel(const Vegetal& plant) {
    return std::min(std::max(plant.params.leafLevel, 0), plant.params.depth);
}

// The branches below it have become objects of the scene.
inline int firstOwnLevel(const Vegetal& plant) {
    return plant.leavesOnly ? firstLeafLevel(plant) : 0;
}

} // namespace korvane
