// Hands the texture coordinates of one object on to another, along the normals of its faces.
#pragma once

#include "core/object.h"

namespace korvane {

// For the vertices of the target's selected faces, or of all when none is. Each takes the nearest
// face of the source within 100 units that it lies over or under, and that does not stand upright
// on its own faces. A vertex without such a face keeps its coordinates.
void projectMappingOntoObject(Object& target, const Object& source);

} // namespace korvane
