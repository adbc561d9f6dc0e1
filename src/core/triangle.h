// What is asked of three corners: where a segment crosses them, and how much each one counts at a
// point. In double precision, so that the answers hold far from the origin too.
#pragma once

#include <array>
#include <optional>

#include "core/object.h"

namespace korvane {

// Its front is the side to which (C - A) x (B - A) points.
using TriangleCorners = std::array<Vec3, 3>;

inline TriangleCorners cornersOfFace(const Object& object, const Face& face,
                                     Vec3 Vertex::*position = &Vertex::worldPosition) {
    return {object.corner(face, 0).*position, object.corner(face, 1).*position,
            object.corner(face, 2).*position};
}

struct TriangleCrossing {
    Vec3 point;
    float parameter = 0; // 0 at the start of the segment, 1 at its end
    bool fromFront = false;
};

// The ends must lie on different sides; the edges belong to the triangle. A crossing may lie
// outside by `overshoot` divided by the length of the edge.
std::optional<TriangleCrossing> segmentCrossesTriangle(const TriangleCorners& corners, Vec3 p0,
                                                       Vec3 p1, float overshoot = 0);

// The shares of the corners in the foot of a point on their plane. They add up to 1, and one is
// negative for a point outside. Without area, the first corner counts alone.
using CornerWeights = std::array<float, 3>;
CornerWeights weightsInTriangle(const TriangleCorners& corners, Vec3 point);

// The value at that point: mixCorners(weights, face.cornerUv).
template <class Values>
auto mixCorners(const CornerWeights& weights, const Values& values) {
    return values[0] * weights[0] + values[1] * weights[1] + values[2] * weights[2];
}

} // namespace korvane
