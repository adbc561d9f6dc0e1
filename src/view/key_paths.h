#pragma once

#include "scene/scene.h"

namespace korvane {

// An arrow at every key and a line back to the one before: of the camera, and of the current and
// the second object.
void drawAnimationKeyPaths(const Scene& scene);

} // namespace korvane
