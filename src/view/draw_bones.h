// Skeletons and pivot nodes in the editor's view.
#pragma once

#include "render/primitives.h"
#include "scene/scene.h"

namespace korvane {

// After the meshes. Those of the current object show through them, so that they can be clicked.
void drawBones(const Scene& scene);

// Tells by the wire of a face which pivot nodes its corners follow.
Colour boneColourOf(const Object& object, const Face& face);

} // namespace korvane
