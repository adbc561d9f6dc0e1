// The lights that added objects carry, with the shadows of the added objects near them.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// Adds them, one after the other, to what is drawn. The modeller always wants the shadows.
void renderBumpPass(const SceneImage& image, Receivers receivers, bool withShadows = true);

} // namespace korvane
