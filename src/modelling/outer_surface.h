// Closed meshes whose faces pass through each other: narrow ones that were bevelled, and merged
// objects that stand in each other.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// Without what lies within the rest of the mesh, so that it can be cut and joined. Faces keep their
// tags. Nothing for a mesh that does not cross itself; but a merged one may also hold parts that
// lie free within it.
std::optional<Object> outerSurfaceOf(const Object& closedMesh, bool mayHoldParts = false);

} // namespace korvane
