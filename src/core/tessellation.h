// Splits triangles at the midpoints of their edges. Faces that share an edge share its midpoint;
// shape, texture and morph frames stay as they were. The tags and groups of the result are 0. A
// result beyond the limits of a mesh is refused.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Each of these faces becomes four. Where only some are split, their neighbours keep straight edges
// beside the new vertices.
Result<Object> tesselateObject(const Object& source);
Result<Object> tesselateTaggedFaces(const Object& source, uint32_t tag);

// The faces with an edge longer than `radius`; one pass.
Result<Object> tesselateObjectByRadius(const Object& source, float radius);

// Every edge whose two vertices have a `mark`, in all faces that hold it, so that no gaps arise.
Result<Object> splitSelectedEdges(const Object& source);

// --- For programs on the engine. The modeller calls none of these. ---

// An object with more than `maxFaces` faces is only copied.
Result<Object> tesselateObjectByRadiusLimited(const Object& source, float radius,
                                              uint32_t maxFaces);

} // namespace korvane
