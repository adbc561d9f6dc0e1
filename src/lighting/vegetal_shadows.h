// The shadow of a plant is a small picture of it, thrown on the exteriors along the day light.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The `shadowMap` of every plant with leaves and its texture, and the `vegetalShadow` of every
// exterior that has a part, anew. On the thread of the 3D device.
void computeVegetalShadows(Scene& scene);

// Shadows are drawn with these textures. Without them they have the ambient colour in their
// corners.
inline bool hasDayShadedTextures(const Scene& scene) {
    return scene.bumpMapping && scene.bumpShadedTextures;
}

} // namespace korvane
