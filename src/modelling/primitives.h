// Shapes made from a few numbers. Each is a whole mesh named "OBJ", with normals, and with texture
// coordinates in its vertices.
//
// Rooms are seen from inside, so most shapes look inwards; the comments name those that look
// outwards. Added objects are to look outwards: core/flip.h turns a shape inside out. World objects
// that are no rooms look inwards too, for they show their backs. The y axis points down.
//
// Counts are wide enough for a typed number to be doubled. Too small ones are raised to the least
// that encloses something. More faces than a mesh may have, and sizes that are no numbers, are
// refused.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Boxes about the origin. The first has eight vertices and looks outwards. The others have four
// vertices on each side, which shows the whole texture: the one of the scripts looks outwards, the
// textured one inwards.
Object buildBoxMesh(float dx, float dy, float dz);
Object buildScriptBoxMesh(float sx, float sy, float sz);
Object buildTexturedBoxMesh(float sx, float sy, float sz);

// Flat, n × n cells, open. It looks down, so that as an exterior it is seen from above.
Result<Object> buildGridMesh(float sizeX, float sizeZ, int64_t n);

// Two faces of 2 × `size` a side, over which the texture repeats twenty times. They look up: an
// exterior, which shows its backs, needs duplicateObjectFlipped (core/flip.h) to be seen from
// above.
Object buildGroundQuadMesh(float size);

// Along the y axis. The cone looks outwards; its tip is up. Without sides, both are empty.
Result<Object> buildConeMesh(float height, float radius, int64_t sides);
Result<Object> buildCylinderMesh(float height, float radius, int64_t sides);
Object buildPrismMesh(float radius, float length); // with three sides

// Along the z axis, looking outwards.
Result<Object> buildCylinderZMesh(float height, float radius, int64_t sides);
Result<Object> buildArrowMesh(float length, float radius, int64_t sides); // from the origin on

Result<Object> buildTorusMesh(float majorRadius, float tubeRadius, int64_t segments);

// Balls with their poles on the z axis. The first looks outwards.
Result<Object> buildSphereZMesh(float radius, int64_t n);
Result<Object> buildUvSphereMesh(float radius, int64_t n);
Result<Object> buildTriangleSphereMesh(float radius, int64_t n); // of nearly even triangles

// With `mirrorU` the texture runs around the sky and back, so that its ends need not match.
Result<Object> buildSkySphereMesh(float radius, int64_t n, bool mirrorU);

// Half rings with four walls and closed ends, looking outwards.
Result<Object> buildArcMesh(float radius, float thickness, int64_t segments);
Result<Object> buildHalfPipeMesh(float innerRadius, float outerRadius, float halfLength,
                                 int64_t segments);

// Pieces of a plant along the z axis, the first radius at its far end: open, looking outwards. A
// trunk flares at its foot, with three sides unevenly.
Result<Object> buildTaperedTubeMesh(float length, float radiusTop, float radiusBottom,
                                    int64_t sides);
Result<Object> buildTrunkSegmentMesh(float length, float radius1, float radius2, int64_t sides);

} // namespace korvane
