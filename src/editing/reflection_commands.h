// Mirrors and water: faces of a world object through which its plane's reflection is seen. How much
// of them is left to see is the opacity of their texture, for all faces that have it.
#pragma once

#include <optional>
#include <vector>

#include "platform/result.h"

namespace korvane {

struct SceneObject;

// Both forms take plane and texture from the current world object.
struct Mirror {
    bool wholeObjects = false;          // else its tagged faces
    std::vector<SceneObject*> others{}; // lie in its plane, and mirror with all their faces too
};

// With the selected world objects, or else with all.
Mirror mirrorOfPlaneObjects();

// Nothing when there is no such face, or its texture is none of the scene.
std::optional<int> findMirrorTexture(const Mirror& mirror);

Result<void> setReflection(const Mirror& mirror, int opacityPercent);

} // namespace korvane
