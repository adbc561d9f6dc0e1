// Scales a whole scene. Factors must be above 0.
#pragma once

#include "core/vector.h"
#include "platform/result.h"

namespace korvane {

struct SceneScaling {
    Vec3 factors{1, 1, 1};
    bool preserveAddedSize = false, preserveVegetalSize = false; // these only move
};

// About the origin of the world: objects, plants and lights, with their keys and stored positions.
// Plants grow by the mean of the factors; tags keep their size and lights their reach.
Result<void> scaleScene(const SceneScaling& scaling);

// The texture coordinates of the selected world objects, or else of all.
Result<void> scaleSceneMapping(float factor);

} // namespace korvane
