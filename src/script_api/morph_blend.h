#pragma once

#include "scene/scene.h"

namespace korvane {

// Gives an added object the shape between two of its frames, in both views, until the play ends.
// t = 0 is `key1`; the numbers are limited to the frames there are.
void showMorphBlend(SceneObject& object, int key1, int key2, float t);

} // namespace korvane
