// Finds the parts of a mesh that stay stiff through all its morph frames, and gives each a bone.
#pragma once

#include "animation/skeleton.h"
#include "core/object.h"

namespace korvane {

// Ties every vertex to one of at most 17 bones below the root. The frames stay as they are, and do
// not become keys. The object must have vertices.
Skeleton convertMorphToBones(Object& object);

} // namespace korvane
