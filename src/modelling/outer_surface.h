// Closed meshes whose faces pass through each other: narrow ones that were bevelled, and merged
// objects that stand in each other.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// Without what lies within the rest of the mesh, so that it can be cut and joined. Faces keep their
// tags. Nothing for a mesh that does not cross itself; but a merged one may also hold parts that
// lie free within it. Without faces for one that crosses itself so often that it has no shape.
std::optional<Object> outerSurfaceOf(const Object& closedMesh, bool mayHoldParts = false);

// Whether so many faces lie on or in each other that the mesh has no closed shape worth having. To
// look for one takes minutes.
bool isTangled(const Object& mesh);

} // namespace korvane
