// Closed meshes whose measures are known from formulas, and the measures.
#pragma once

#include <cmath>
#include <numbers>

#include "core/boundary.h"
#include "core/mesh_arrays.h"
#include "core/point3.h"

namespace korvane {

inline Object meshOf(const std::vector<Vec3>& positions, const std::vector<Triangle>& faces) {
    Object object;
    for (const Vec3 position : positions) {
        object.vertices.emplace_back();
        object.vertices.back().localPosition = position;
    }
    for (const Triangle& corners : faces) {
        object.faces.emplace_back();
        object.faces.back().indices = corners;
    }
    return object;
}

// From -1 to 1; its sides share their vertices, its normals look outwards.
inline Object cubeMesh() {
    std::vector<Vec3> positions;
    for (uint32_t i = 0; i < 8; ++i)
        positions.push_back({i & 1 ? 1.0f : -1.0f, i & 2 ? 1.0f : -1.0f, i & 4 ? 1.0f : -1.0f});
    std::vector<Triangle> faces;
    for (const auto& [a, b, c, d] : std::vector<std::array<uint32_t, 4>>{
             {0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}}) {
        faces.push_back({a, c, b});
        faces.push_back({a, d, c});
    }
    return meshOf(positions, faces);
}

// Radii 3 and 1 about the y axis.
inline Object torusMesh(uint32_t segments, uint32_t sides) {
    std::vector<Vec3> positions;
    std::vector<Triangle> faces;
    for (uint32_t i = 0; i < segments; ++i) {
        for (uint32_t j = 0; j < sides; ++j) {
            const float turn = 6.2831853f * float(i) / float(segments);
            const float roll = 6.2831853f * float(j) / float(sides);
            const float radius = 3 + std::cos(roll);
            positions.push_back({radius * std::cos(turn), std::sin(roll), radius * std::sin(turn)});
            const uint32_t i2 = (i + 1) % segments, j2 = (j + 1) % sides;
            const uint32_t a = i * sides + j, b = i2 * sides + j, c = i2 * sides + j2,
                           d = i * sides + j2;
            faces.push_back({a, b, c});
            faces.push_back({a, c, d});
        }
    }
    return meshOf(positions, faces);
}

// Of a regular polygon with n corners.
inline double polygonArea(double radius, int64_t n) {
    return n / 2.0 * radius * radius * std::sin(2 * std::numbers::pi / n);
}

// Negative when the normals look inwards.
inline double enclosedVolume(const Object& object) {
    double sum = 0;
    for (const Face& face : object.faces) {
        const auto at = [&](int k) { return toPoint3(object.corner(face, k).localPosition); };
        sum += dotPoint3(at(0), crossPoint3(at(2), at(1)));
    }
    return sum / 6;
}

struct Measures {
    double area = 0, volume = 0;
    size_t edges = 0, openEdges = 0;
    int64_t euler = 0; // vertices - edges + faces: 2 for a ball, 0 for a ring
};

inline Measures measuresOf(const Object& object) {
    Measures measures;
    for (const Face& face : object.faces) {
        const Vec3 a = object.corner(face, 0).localPosition;
        const Vec3 b = object.corner(face, 1).localPosition;
        const Vec3 c = object.corner(face, 2).localPosition;
        const Vec3 normal = crossVec3(c - a, b - a);
        measures.area += lengthVec3(normal) / 2;
    }
    measures.volume = enclosedVolume(object);
    const std::vector<Triangle> triangles = trianglesOf(object);
    measures.edges = EdgeMap(triangles).edges().size();
    measures.openEdges = findBoundary(triangles).open.size();
    measures.euler =
        int64_t(object.vertices.size()) - int64_t(measures.edges) + int64_t(object.faces.size());
    return measures;
}

} // namespace korvane
