// The lights that added objects carry, with the shadows of the added objects near them.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// Adds them, one after the other, to the finished picture. The modeller always wants the shadows.
void renderBumpPass(const SceneImage& image, bool withShadows = true);

} // namespace korvane
