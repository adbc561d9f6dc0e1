// Objects that show their backs, so that they are dark where light falls on them.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Without those that may be meant to be seen from within: a pit, a tunnel, or what has others in
// it, like the dome of a sky.
std::vector<const SceneObject*> findInsideOut(const Scene& scene);

} // namespace korvane
