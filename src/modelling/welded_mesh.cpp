#include "modelling/welded_mesh.h"

#include <bit>

#include "core/mesh_arrays.h"
#include "core/weld_map.h"

namespace korvane {

WeldedMesh::WeldedMesh(const Object& object, float tolerance)
    : WeldedMesh(positionsOf(object), trianglesOf(object), tolerance) {}

WeldedMesh::WeldedMesh(std::span<const Vec3> places, std::span<const Triangle> triangles,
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

bool doEdgesCancel(const Object& mesh) {
    std::vector<uint64_t> places;
    places.reserve(mesh.vertices.size());
    for (const Vertex& vertex : mesh.vertices) {
        uint64_t number = 1;
        for (int axis = 0; axis < 3; ++axis) {
            number ^= std::bit_cast<uint32_t>(vertex.localPosition[axis] + 0.0f); // no -0
            number *= 0x9E3779B97F4A7C15u;
            number ^= number >> 32;
        }
        places.push_back(number);
    }
    uint64_t sum = 0;
    for (const Face& face : mesh.faces)
        for (int k = 0; k < 3; ++k) {
            const uint64_t a = places[face.indices[k]], b = places[face.indices[(k + 1) % 3]];
            sum += a * b * (b - a);
        }
    return sum == 0;
}

} // namespace korvane
