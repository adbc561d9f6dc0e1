// A mesh whose faces meet at places instead of vertices: seams of the texture, where several
// vertices lie at one place, are no gaps in it.
#pragma once

#include <span>

#include "core/edge_map.h"
#include "core/object.h"

namespace korvane {

struct WeldedMesh {
    WeldedMesh() = default;

    // Vertices closer than the tolerance share a point, and faces without three points go.
    WeldedMesh(const Object& object, float tolerance);
    WeldedMesh(std::span<const Vec3> places, std::span<const Triangle> triangles, float tolerance);

    std::vector<uint32_t> pointOf;  // of each vertex of the object
    std::vector<uint32_t> vertexAt; // the vertex that gives each point its place
    std::vector<Triangle> faces;    // of points
    std::vector<uint32_t> sources;  // the face of the object for each face
};

// Whether the mesh is closed to the last digit of its places: then all sums of edges that count
// them with their direction are 0. Much quicker than to join the vertices.
bool doEdgesCancel(const Object& mesh);

} // namespace korvane
