#include "core/triangle.h"

#include <cmath>

#include "core/point3.h"

namespace korvane {

std::optional<TriangleCrossing> segmentCrossesTriangle(const TriangleCorners& triangle, Vec3 p0,
                                                       Vec3 p1, float overshoot) {
    const Point3 corners[3]{toPoint3(triangle[0]), toPoint3(triangle[1]), toPoint3(triangle[2])};
    const Point3 normal = crossPoint3(corners[2] - corners[0], corners[1] - corners[0]);
    const Point3 start = toPoint3(p0), end = toPoint3(p1);
    const double d0 = dotPoint3(normal, start - corners[0]);
    const double d1 = dotPoint3(normal, end - corners[0]);
    if (!(d0 * d1 < 0)) return {};

    // Each edge is asked of the line alone, since a rounded crossing may lie off the plane. Two
    // triangles get the same number for the edge that they share, with the other sign, so that no
    // line slips through between them.
    const Point3 way = end - start;
    const double side = d0 > 0 ? 1 : -1;
    const double limit = overshoot > 0 ? -overshoot * std::abs(d1 - d0) / lengthPoint3(normal) : 0;
    for (int k = 0; k < 3; ++k) {
        const Point3 from = corners[k] - start, to = corners[(k + 1) % 3] - start;
        if (!(side * dotPoint3(way, crossPoint3(from, to)) >= limit)) return {};
    }
    // Along the plane, rounding alone decides all of this, and the triangle may be far away.
    constexpr double roundingError = 1e-14;
    const Point3 toStart = start - corners[0];
    if ((d1 - d0) * (d1 - d0) <= roundingError * roundingError * dotPoint3(normal, normal) *
                                     (dotPoint3(way, way) + dotPoint3(toStart, toStart)))
        return {};
    const double t = -d0 / (d1 - d0);
    const Point3 crossing = mixPoint3(start, end, t);
    return TriangleCrossing{toVec3(crossing), float(t), d0 > 0};
}

CornerWeights weightsInTriangle(const TriangleCorners& corners, Vec3 point) {
    const Point3 a = toPoint3(corners[0]);
    const Point3 toB = toPoint3(corners[1]) - a, toC = toPoint3(corners[2]) - a;
    const Point3 toPoint = toPoint3(point) - a;
    const Point3 normal = crossPoint3(toB, toC);
    const double whole = dotPoint3(normal, normal);
    if (!(whole > 0)) return {1, 0, 0};
    const double b = dotPoint3(crossPoint3(toPoint, toC), normal) / whole;
    const double c = dotPoint3(crossPoint3(toB, toPoint), normal) / whole;
    return {float(1 - b - c), float(b), float(c)};
}

} // namespace korvane
