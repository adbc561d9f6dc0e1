// A search in a ray tree. Its loop is compiled once for four lanes, which all processors have, and
// once for the eight of AVX2. What both share is here, in plain types.
#pragma once

#include <optional>

#include "core/ray_tree_layout.h"

namespace korvane {

struct RaySearch {
    RaySearch(const Vec3& p0, const Vec3& p1, RaySides sides, const RayFilter& counts,
              bool isAnyEnough);

    // Tests a triangle exactly. Its nine coordinates lie `stride` apart.
    void tryTriangle(const float* corners, int stride, uint32_t triangle);

    const Vec3 &p0, &p1; // the caller's: copies would slow each search
    const RaySides sides;
    const RayFilter& counts;
    const bool isAnyEnough;

    float start[3], way[3], reciprocal[3];
    int nearSide[3]; // of a node's six
    float length = 0;

    float reach = 1; // up to where a hit would count; below zero, the search is over
    std::optional<RayHit> best;
};

template <int width>
void searchRayTree(uintptr_t root, RaySearch& search);

template <>
void searchRayTree<4>(uintptr_t root, RaySearch& search);
template <>
void searchRayTree<8>(uintptr_t root, RaySearch& search);

} // namespace korvane
