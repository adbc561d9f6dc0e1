// Places an object in the world, and measures, moves and resets its mesh as a whole.
#pragma once

#include "core/object.h"

namespace korvane {

// Normals turn by a matrix of their own, of which only the 3 × 3 part counts.
struct Placement {
    Matrix4 positions;
    Matrix4 normals;
};

// The placement that the object's `position` and `rotation` describe.
Placement composePlacement(const Object& object);

// The placement in use: that of the stored matrices or of the physics body when `matrixMode` says
// so, else the composed one.
Placement currentPlacement(const Object& object);

// Write the world positions and world normals; the local mesh stays as it is. The first always
// goes by `position` and `rotation`.
void computeObjectWorldGeometry(Object& object);
void transformObjectByMatrices(Object& object, const Placement& placement);

// `worldBox`, from the world positions as they were computed last.
void measureWorldBox(Object& object);

// Rewrite the local mesh with all its morph frames, and the solid with which the object cuts. After
// baking, `position` and `rotation` still hold their values: who wants the object to stay in place
// clears them.
void applyMatrixToObject(Object& object, const Placement& placement);
void bakeObjectTransform(Object& object);

// Of the local mesh; 0 for an object without vertices.
Vec3 computeBoundingBoxCentre(const Object& object);
Vec3 computeVertexCentroid(const Object& object);
float computeBoundingRadius(const Object& object); // about the local origin
float computeBoundingBoxVolume(const Object& object);

// How far corners in single precision may lie from where another computation puts them: the farther
// away from the origin, the more. Those of an object were rounded in the scene.
double roundingAt(double distance);
double farthestOf(const Object& object); // coordinate, seen from the origin or the object
double roundingOf(const Object& object);

// Move the local mesh, not `position`, so that the centre comes to the local origin.
void centreObjectOnBoundingBox(Object& object);
void centreObjectOnCentroid(Object& object);

// Write the faces `face` and `face` + 1 as one quad. The texture lies across it once, by corner
// coordinates or by those of the vertices; on a reversed quad it appears mirrored.
using Quad = std::array<uint32_t, 4>;
void addQuadFaces(Object& object, uint32_t face, const Quad& corners);
void addQuadFacesVertexUv(Object& object, uint32_t face, const Quad& corners);
void addQuadFacesReversed(Object& object, uint32_t face, const Quad& corners);

// Clears the marks, tags, groups, textures and lightmaps that a mesh brings from its making.
void resetObjectTagsAndTextures(Object& object);

// Clears what an imported or converted mesh must not bring along.
void resetObjectMarks(Object& object);

// --- For programs on the engine. The modeller calls none of these. ---

// From the local origin to the nearest plane of a face; 2^24 for an object without faces.
float computeMinFacePlaneDistance(const Object& object);

} // namespace korvane
