// The glow of bright places: the view is drawn once more, small and with the overglow of its
// textures, and laid blurred over the picture.
#pragma once

#include "scene/scene.h"

namespace korvane {

// With the camera that is set. Nothing while the scene's `viewDisplayMode` is 0.
void drawGlow(Scene& scene);

} // namespace korvane
