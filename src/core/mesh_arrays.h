// The bare arrays of a mesh, for the tools that need nothing else of it.
#pragma once

#include "core/edge_map.h"
#include "core/object.h"

namespace korvane {

inline std::vector<Triangle> trianglesOf(const Object& object) {
    std::vector<Triangle> triangles;
    triangles.reserve(object.faces.size());
    for (const Face& face : object.faces) triangles.push_back(face.indices);
    return triangles;
}

inline std::vector<Vec3> positionsOf(const Object& object) {
    std::vector<Vec3> positions;
    positions.reserve(object.vertices.size());
    for (const Vertex& vertex : object.vertices) positions.push_back(vertex.localPosition);
    return positions;
}

} // namespace korvane
