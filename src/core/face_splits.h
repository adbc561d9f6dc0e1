// Copies the faces of an object into a pool so that each plane, or each face, has vertices of its
// own, which can then carry its own texture or lightmap coordinates. The number of its part, from
// 1 on, stands in the `group` of each copied face. What does not fit the pool is refused.
#pragma once

#include "core/vertex_face_pool.h"

namespace korvane {

// One part for each plane, connected or not. The normals must be those that computeObjectNormals
// gives. Far from the origin, single precision divides some planes into several parts.
Result<void> splitObjectIntoPlanarGroups(const Object& object, VertexFacePool& pool);

// One part for each face, its texture coordinates moved near 0 by whole numbers.
Result<void> splitFacesWithRebasedUvs(VertexFacePool& pool, const Object& object);

} // namespace korvane
