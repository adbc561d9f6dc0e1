// New meshes made from the selected faces or vertices of one. Morph frames follow. A result beyond
// the limits of a mesh is refused.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// The selected faces come to rest on copies of their vertices, joined to the old ones by walls
// along their outline. The copies are the new selection; the walls have no area until they move.
Result<Object> extrudeSelectedFaces(const Object& source);

// The copies are the new selection. No face uses them.
Result<Object> duplicateSelectedVertices(const Object& source);

void gatherSelectedVertices(Object& mesh); // in their middle

// The first of them stands for all. Faces that collapse are dropped.
Object mergeSelectedVertices(const Object& source);

} // namespace korvane
