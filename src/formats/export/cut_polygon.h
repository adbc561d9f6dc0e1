// A convex polygon that is cut by lines or planes.
#pragma once

#include <array>
#include <cstddef>

#include "core/point3.h"

namespace korvane {

// Each cut adds one corner at most, but rounding may bend a sliver: hence the spare room.
struct CutPolygon {
    std::array<Point3, 16> corners{};
    size_t count = 0;

    void add(Point3 corner) {
        if (count < corners.size()) corners[count++] = corner;
    }
};

// The part in which `height` is not negative.
template <class Height>
CutPolygon cut(const CutPolygon& polygon, const Height& height) {
    CutPolygon kept;
    for (size_t k = 0; k < polygon.count; ++k) {
        const Point3 from = polygon.corners[k], to = polygon.corners[(k + 1) % polygon.count];
        const double a = height(from), b = height(to);
        if (a >= 0) kept.add(from);
        if (a * b < 0) kept.add(mixPoint3(from, to, a / (a - b)));
    }
    return kept;
}

} // namespace korvane
