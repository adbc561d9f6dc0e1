#include "core/ray_tree.h"

#include <cmath>

#include "core/ray_search.h"

namespace korvane {
namespace {

bool comesBefore(const RayHit& a, const RayHit& b) {
    return a.parameter < b.parameter || (a.parameter == b.parameter && a.triangle < b.triangle);
}

} // namespace

RaySearch::RaySearch(const Vec3& from, const Vec3& to, RaySides wantedSides,
                     const RayFilter& filter, bool endsWithAny)
    : p0(from), p1(to), sides(wantedSides), counts(filter), isAnyEnough(endsWithAny) {
    constexpr float least = 1e-30f; // its reciprocal is a number
    for (int axis = 0; axis < 3; ++axis) {
        start[axis] = p0[axis];
        way[axis] = p1[axis] - p0[axis];
        reciprocal[axis] = 1 / (std::abs(way[axis]) < least ? least : way[axis]);
        nearSide[axis] = 2 * axis + (reciprocal[axis] < 0);
        length += std::abs(way[axis]);
    }
}

void RaySearch::tryTriangle(const float* corners, int stride, uint32_t triangle) {
    const auto cornerAt = [&](int k) {
        const float* corner = corners + 3 * k * stride;
        return Vec3{corner[0], corner[stride], corner[2 * stride]};
    };
    const auto crossing = segmentCrossesTriangle({cornerAt(0), cornerAt(1), cornerAt(2)}, p0, p1);
    if (!crossing || sides == (crossing->fromFront ? RaySides::back : RaySides::front)) return;
    const RayHit hit{*crossing, triangle};
    if ((best && !comesBefore(hit, *best)) || (counts && !counts(hit))) return;
    best = hit;
    reach = isAnyEnough ? -1 : hit.parameter;
}

bool hasEightLanes() {
#if defined(__x86_64__) || defined(__i386__)
    return __builtin_cpu_supports("avx2");
#else
    return false;
#endif
}

RayTree::RayTree(std::span<const TriangleCorners> triangles, RayLanes lanes) {
    if (lanes == RayLanes::eight || (lanes == RayLanes::most && hasEightLanes()))
        eight_ = std::make_shared<RayTreeLayout<8>>(layOutRayTree<8>(triangles));
    else
        four_ = std::make_shared<RayTreeLayout<4>>(layOutRayTree<4>(triangles));
}

void RayTree::walk(RaySearch& search) const {
    if (!std::isfinite(search.length)) return;
    if (eight_ && eight_->root)
        searchRayTree<8>(eight_->root, search);
    else if (four_ && four_->root)
        searchRayTree<4>(four_->root, search);
}

std::optional<RayHit> RayTree::nearest(Vec3 p0, Vec3 p1, RaySides sides,
                                       const RayFilter& counts) const {
    RaySearch search(p0, p1, sides, counts, false);
    walk(search);
    return search.best;
}

bool RayTree::isBlocked(Vec3 p0, Vec3 p1, RaySides sides, const RayFilter& counts) const {
    RaySearch search(p0, p1, sides, counts, true);
    walk(search);
    return search.best.has_value();
}

std::vector<TriangleCorners> trianglesOf(const Object& object, Vec3 Vertex::*position) {
    std::vector<TriangleCorners> triangles;
    triangles.reserve(object.faces.size());
    for (const Face& face : object.faces)
        triangles.push_back(cornersOfFace(object, face, position));
    return triangles;
}

} // namespace korvane
