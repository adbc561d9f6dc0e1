#include "modelling/joined_mesh.h"

#include "core/mesh_arrays.h"
#include "core/weld_map.h"

namespace korvane {

JoinedMesh::JoinedMesh(const Object& object, float tolerance)
    : JoinedMesh(positionsOf(object), trianglesOf(object), tolerance) {}

JoinedMesh::JoinedMesh(std::span<const Vec3> places, std::span<const Triangle> triangles,
                       float tolerance)
    : pointOf(places.size()) {
    const WeldMap weld = findWeld(places, tolerance, WeldRule::firstKept);
    for (uint32_t i = 0; i < weld.size(); ++i) {
        pointOf[i] = weld[i] == i ? uint32_t(vertexAt.size()) : pointOf[weld[i]];
        if (weld[i] == i) vertexAt.push_back(i);
    }
    faces.reserve(triangles.size());
    sources.reserve(triangles.size());
    for (uint32_t i = 0; i < triangles.size(); ++i) {
        auto [a, b, c] = triangles[i];
        a = pointOf[a], b = pointOf[b], c = pointOf[c];
        if (a == b || b == c || c == a) continue;
        faces.push_back({a, b, c});
        sources.push_back(i);
    }
}

} // namespace korvane
