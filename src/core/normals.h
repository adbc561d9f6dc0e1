// Face and vertex normals. The normal of a face with the corners A, B and C points along
// (C - A) × (B - A); all faces count equally, whatever their size.
#pragma once

#include <span>

#include "core/object.h"

namespace korvane {

constexpr uint32_t allTags = ~0u;

// A vertex gets the normals of the faces that name it. Faces too small for a direction get a zero
// normal.
void computeObjectNormals(Object& object);

// Those that computeObjectNormals gives the vertices at these positions.
std::vector<Vec3> vertexNormals(std::span<const Face> faces, std::span<const Vec3> positions);

// The faces of each tag count among themselves only. A vertex that several tags share belongs to
// the one that begins last in the list of faces.
void computeNormalsPerTag(Object& object);

// As computeObjectNormals, in each morph frame. An animated object then shows its first frame.
void computeFrameNormals(Object& object);

// Which vertices lie at, or very near, the same position as another one. Vertices of exactly one
// position share a place.
struct CoincidentVertices {
    std::vector<uint32_t> placeOf; // for each vertex
    std::vector<uint32_t> starts;  // for each place, where its row begins in `places`
    std::vector<uint32_t> places;  // the places closer than the distance, the place itself included

    std::span<const uint32_t> placesNear(uint32_t vertex) const {
        const uint32_t start = starts[placeOf[vertex]];
        return std::span(places).subspan(start, starts[placeOf[vertex] + 1] - start);
    }
};

// Within `distanceEpsilon` or another distance, for `smoothObjectNormals`.
CoincidentVertices buildCoincidentVertexTable(const Object& object);
CoincidentVertices buildCoincidentVertexTable(const Object& object, float distance);

// A vertex also gets the normals of the faces that meet at its position through other vertices,
// so that the seams of the texture do not show.
void smoothObjectNormals(Object& object);

// Only over the seams where the surface bends so little that its normals have this cosine.
void smoothGentleSeams(Object& object, float leastCosine);

// The same by a table made before: the morph frames of an object keep the seams of its base mesh.
// A vertex that is near two corners of a face counts that face twice.
void smoothObjectNormals(Object& object, const CoincidentVertices& coincident);
void smoothFrameNormals(Object& object,
                        const CoincidentVertices& coincident); // as computeFrameNormals

// Of the shape that is shown, which stays, and of each morph frame: the next one that is shown
// brings its own normals.
void computeAllNormals(Object& object);
void smoothAllNormals(Object& object);

// Back to length 1 after an uneven scaling, also in the morph frames and the cutting solid.
void normalizeNormals(Object& object);

// --- For programs on the engine. The modeller calls none of these. ---

// As computeObjectNormals, over the faces of one tag and their vertices; all with `allTags`.
void computeObjectNormals(Object& object, uint32_t tag);

// As smoothObjectNormals, but a crease stays where two tags meet.
void smoothTagNormals(Object& object, uint32_t tag);
void smoothNormalsPerTag(Object& object);

// Of one face, for meshes that change face by face. It is added to the normals of the vertices,
// whose length is then the caller's to mend. False, and nothing changes, for a face too small.
bool computeFaceNormal(Object& object, uint32_t number);

// The world normals of the faces, from the world positions.
void computeWorldFaceNormals(Object& object);

} // namespace korvane
