#include "modelling/draping.h"

#include <atomic>

#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/ray_tree.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float reach = 100;
constexpr size_t grain = 4096;

RayTree treeOf(const Object& ground) {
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
    return RayTree(triangles);
}

} // namespace

bool drapeObject(Object& object, const Object& ground, float distance) {
    const RayTree tree = treeOf(ground);
    const Placement placement = composePlacement(object);
    const Vec3 down{0, 1, 0};
    const Vec3 ownDown = transformDirectionMatrix4(down, setMatrix4Transposed(placement.normals));

    std::atomic<bool> foundGround = false;
    parallelForRanges(object.vertices.size(), grain, [&](size_t begin, size_t end) {
        bool found = false;
        for (size_t i = begin; i < end; ++i) {
            Vec3& position = object.vertices[i].localPosition;
            const Vec3 start = transformPointMatrix4(position, placement.positions);
            const auto hit = tree.nearest(start - down * reach, start + down * reach);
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
    if (foundGround) computeObjectNormals(object);
    return foundGround;
}

} // namespace korvane
