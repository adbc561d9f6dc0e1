// The floor of the editor's view.
#pragma once

#include "scene/scene.h"

namespace korvane {

// At the foot of the lowest world object, but never above y = 0. Wants projection and view.
void drawGroundGrid(const Scene& scene);

} // namespace korvane
