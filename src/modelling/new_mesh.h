// What the makers of parametric shapes share.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "core/mesh_limits.h"
#include "core/object_geometry.h"

namespace korvane {

// A typed count, raised to the least and small enough for products of it. What is above the limit
// has too many faces in any shape.
inline uint32_t usableCount(int64_t typed, int64_t least) {
    return static_cast<uint32_t>(std::clamp<int64_t>(typed, least, maxMeshFaces + 1));
}

// An empty mesh with room for its vertices and faces.
inline Object startMesh(size_t vertices, size_t faces) {
    Object mesh;
    mesh.name = "OBJ";
    mesh.vertices.reserve(vertices);
    mesh.faces.reserve(faces);
    return mesh;
}

// The same for sizes and counts that somebody has typed, or the reason why nothing can be built.
inline Result<Object> startMesh(size_t vertices, size_t faces, std::initializer_list<float> sizes) {
    if (!std::all_of(sizes.begin(), sizes.end(), [](float size) { return std::isfinite(size); }))
        return refused("The dimensions of the object are no numbers.");
    if (auto fits = checkMeshSize(vertices, faces); !fits) return fits.refusal();
    return startMesh(vertices, faces);
}

inline Vertex& addVertex(Object& mesh, Vec3 position, Vec2 uv = {}) {
    Vertex& vertex = mesh.vertices.emplace_back();
    vertex.localPosition = position;
    vertex.uv = uv;
    return vertex;
}

inline void addTriangle(Object& mesh, uint32_t a, uint32_t b, uint32_t c) {
    mesh.faces.emplace_back().indices = {a, b, c};
}

// `write` is one of the quad writers of core/object_geometry.h.
inline void addQuad(Object& mesh, const Quad& corners,
                    void (*write)(Object&, uint32_t, const Quad&) = addQuadFaces) {
    const uint32_t face = mesh.faceCount();
    mesh.faces.resize(face + 2);
    write(mesh, face, corners);
}

} // namespace korvane
