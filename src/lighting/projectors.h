// A projector is a world object that is not seen: it throws its texture on the others, from a point
// one unit behind it. A closed one throws it all around, from its origin.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The `projectorOverlay` of every world object that has a part, anew.
void computeSceneLighting(Scene& scene);

} // namespace korvane
