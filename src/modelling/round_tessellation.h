// Splits triangles in four and moves the new vertices along the normals, which rounds a mesh off,
// more with each run. Closed meshes stay closed, also where the texture has seams, and joined
// objects stay joined: where they are open to a neighbour, their edges keep their shape.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Each new vertex moves by `scale` times the length of its edge, against the normals when that is
// positive. Refused when the result would exceed the limits of a mesh.
Result<Object> tesselateObjectRound(const Object& source, float scale);

// Only the faces with a tag. The border of the tagged part keeps its shape.
Result<Object> tesselateTaggedFacesRound(const Object& source, float scale);

} // namespace korvane
