// Makes one vertex of several at the same place, and drops the faces that collapse. The result
// keeps the object's state.
#pragma once

#include "core/object.h"

namespace korvane {

// Goes by position alone and leaves everything else of the kept vertices and faces as it is, also
// the normals. A vertex may follow a merged one, farther away than the distance. Faces of which two
// corners have merged stay.
Object weldObjectByDistance(const Object& source, float distance);

// The following drop faces with two equal corners, clear the corner coordinates and compute the
// normals anew. A vertex merges into the first kept one that is near enough.

// `weldEpsilon` × `factor` apart, with the same texture and lightmap coordinates. The result has no
// morph frames: it is meant for operations that make a new mesh.
Object mergeCoincidentVertices(const Object& source, float factor = 1);
Object mergeVerticesByPositionAndUv(const Object& source, float distance, float uvTolerance);

// Behind the "Linear" commands and after each primitive. For an object without morph frames the
// tolerance is that of the squared distance of the texture coordinates.
Object weldObjectVertices(float distance, float uvTolerance, const Object& source);
Object weldObjectVerticesDefault(const Object& source);

// --- For programs on the engine. The modeller calls none of these. ---

// `weldEpsilon` × `factor` apart, whatever their texture coordinates; with the morph frames.
Object mergeVerticesByPosition(const Object& source, float factor = 1);

} // namespace korvane
