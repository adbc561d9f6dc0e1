// Gathers several objects as one mesh, up to the limits of a mesh. An append that does not fit is
// refused and leaves the pool as it was.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Keeps its memory when it is cleared, for the next mesh. Faces name vertices of the pool.
struct VertexFacePool {
    std::vector<Vertex> vertices;
    std::vector<Face> faces;

    void clear() {
        vertices.clear();
        faces.clear();
    }
};

// In object space, or in world space, for which the world geometry must be up to date. Only the
// second keeps lightmaps and face groups.
Result<void> appendObjectToPoolLocal(VertexFacePool& pool, const Object& object);
Result<void> appendObjectToPoolWorld(VertexFacePool& pool, const Object& object);

Object createObjectFromPool(const VertexFacePool& pool);

// What a pool takes of a vertex: no work marks, no posed and world positions.
Vertex copyVertexForPool(const Vertex& source);

// --- For programs on the engine. The modeller calls none of these. ---

// In object space, turned inside out.
Result<void> appendObjectToPoolInverted(VertexFacePool& pool, const Object& object);

} // namespace korvane
