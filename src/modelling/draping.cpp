#include "modelling/draping.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "core/edge_map.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/ray_tree.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float reach = 100;
constexpr size_t grain = 4096;

std::vector<TriangleCorners> trianglesInWorld(const Object& ground) {
    const Matrix4 toWorld = composePlacement(ground).positions;
    std::vector<Vec3> positions;
    positions.reserve(ground.vertices.size());
    for (const Vertex& vertex : ground.vertices)
        positions.push_back(transformPointMatrix4(vertex.localPosition, toWorld));

    std::vector<TriangleCorners> triangles(ground.faces.size());
    parallelForRanges(triangles.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto [a, b, c] = ground.faces[i].indices;
            triangles[i] = {positions[a], positions[b], positions[c]};
        }
    });
    return triangles;
}

// By more than a rounding, also far from the origin.
TriangleCorners grown(TriangleCorners corners) {
    const Vec3 middle = (corners[0] + corners[1] + corners[2]) / 3;
    const float farthest = std::max({std::abs(middle.x), std::abs(middle.y), std::abs(middle.z)});
    const float margin = precision.distanceEpsilon + 1e-6f * farthest;
    for (Vec3& corner : corners) corner += normalizeVec3(corner - middle) * margin;
    return corners;
}

// What stands exactly over the border would miss the ground as often as not. Between two faces no
// line slips through.
std::vector<TriangleCorners> grownBorder(const Object& ground,
                                         const std::vector<TriangleCorners>& triangles) {
    std::vector<Triangle> indices;
    indices.reserve(ground.faces.size());
    for (const Face& face : ground.faces) indices.push_back(face.indices);
    const FaceNeighbours neighbours = findFaceNeighbours(indices);
    std::vector<TriangleCorners> border;
    for (size_t i = 0; i < triangles.size(); ++i)
        if (std::ranges::count(neighbours[i], -1) > 0) border.push_back(grown(triangles[i]));
    return border;
}

} // namespace

bool drapeObject(Object& object, const Object& ground, float distance) {
    const std::vector<TriangleCorners> triangles = trianglesInWorld(ground);
    const RayTree tree(triangles), border(grownBorder(ground, triangles));
    const Placement placement = composePlacement(object);
    const Vec3 down{0, 1, 0};
    const Vec3 ownDown = transformDirectionMatrix4(down, setMatrix4Transposed(placement.normals));

    std::atomic<bool> foundGround = false;
    parallelForRanges(object.vertices.size(), grain, [&](size_t begin, size_t end) {
        bool found = false;
        for (size_t i = begin; i < end; ++i) {
            Vec3& position = object.vertices[i].localPosition;
            const Vec3 start = transformPointMatrix4(position, placement.positions);
            const Vec3 above = start - down * reach, below = start + down * reach;
            auto hit = tree.nearest(above, below);
            if (!hit) hit = border.nearest(above, below);
            if (!hit) continue;
            found = true;
            // What lies on the ground stays there, whichever way it was rounded.
            const float gap = hit->point.y - start.y;
            const Vec3 way = ownDown * (gap > precision.distanceEpsilon ? gap - distance : gap);
            position += way;
            for (MorphFrame& frame : object.morphFrames) frame.vertices[i].position += way;
        }
        if (found) foundGround = true;
    });
    if (foundGround) computeAllNormals(object);
    return foundGround;
}

} // namespace korvane
