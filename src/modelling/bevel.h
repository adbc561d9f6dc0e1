// Rounds off the edges of a mesh.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Each face with tag 1 becomes thirteen: a smaller copy, sunk a little, a strip along each edge and
// a fan at each corner. When no face has that tag, all faces of the source get it. The normals of
// the source must be up to date. Textures, groups and morph frames do not survive; the result has a
// new planar mapping. One beyond the limits of a mesh is refused.
Result<Object> bevelObject(Object& source);

} // namespace korvane
