// Finds the triangles that a segment crosses, without a look at the others. The answers are those
// of `segmentCrossesTriangle` over all of them. A tree never changes: all threads may ask it.
//
//     const RayTree tree(trianglesOf(object));
//     if (const auto hit = tree.nearest(eye, eye + direction * reach, RaySides::front)) ...
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "core/triangle.h"

namespace korvane {

struct RayHit : TriangleCrossing {
    uint32_t triangle = 0; // its place among those that the tree was built from
};

// From where a segment must come to count.
enum class RaySides { both, front, back };

// Tells whether a hit counts: for holes in a texture, the face that a ray starts on, hidden things.
// It is asked in no certain order, and also about hits that are not the nearest.
using RayFilter = std::function<bool(const RayHit&)>;

// How many boxes or triangles a search tests at once. All widths give the same answers.
enum class RayLanes { most, four, eight };
bool hasEightLanes(); // whether this processor can

template <int width>
struct RayTreeLayout;
struct RaySearch;

class RayTree {
public:
    RayTree() = default;

    // Uses all cores. Triangles with a corner that is no number are never hit.
    explicit RayTree(std::span<const TriangleCorners> triangles, RayLanes lanes = RayLanes::most);

    // Of hits with equal parameters, that of the lowest triangle.
    std::optional<RayHit> nearest(Vec3 p0, Vec3 p1, RaySides sides = RaySides::both,
                                  const RayFilter& counts = {}) const;

    bool isBlocked(Vec3 p0, Vec3 p1, RaySides sides = RaySides::both,
                   const RayFilter& counts = {}) const;

private:
    void walk(RaySearch& search) const;

    std::shared_ptr<const RayTreeLayout<4>> four_;
    std::shared_ptr<const RayTreeLayout<8>> eight_;
};

// One for each face, in their order.
std::vector<TriangleCorners> trianglesOf(const Object& object,
                                         Vec3 Vertex::*position = &Vertex::worldPosition);

} // namespace korvane
