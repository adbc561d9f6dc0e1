// A convex polygon that is cut by lines or planes.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

#include "core/point3.h"

namespace korvane {

// Each cut adds one corner at most, but rounding may bend a sliver: hence the spare room.
class CutPolygon {
public:
    static constexpr size_t mostCorners = 16;

    CutPolygon() : count_(0) {}
    CutPolygon(Point3 a, Point3 b, Point3 c) : count_(0) {
        for (const Point3 corner : {a, b, c}) add(corner);
    }
    CutPolygon(const CutPolygon& other) { *this = other; }

    CutPolygon& operator=(const CutPolygon& other) {
        std::copy_n(other.places_.begin(), 3 * other.count_, places_.begin());
        count_ = other.count_;
        return *this;
    }

    size_t count() const { return count_; }

    Point3 operator[](size_t k) const {
        return {places_[3 * k], places_[3 * k + 1], places_[3 * k + 2]};
    }

    void add(Point3 corner) {
        if (count_ == mostCorners) return;
        for (int axis = 0; axis < 3; ++axis) places_[3 * count_ + axis] = corner[axis];
        ++count_;
    }

private:
    std::array<double, 3 * mostCorners> places_; // not cleared: that would take longer than a cut
    size_t count_;
};

// Leaves the part in which `height` is not negative.
template <class Height>
void cut(CutPolygon& polygon, const Height& height) {
    std::array<double, CutPolygon::mostCorners + 1> heights; // the first one again at the end
    const size_t count = polygon.count();
    bool isWhole = true;
    for (size_t k = 0; k < count; ++k) isWhole &= (heights[k] = height(polygon[k])) >= 0;
    if (isWhole) return;
    heights[count] = heights[0];
    CutPolygon kept;
    for (size_t k = 0; k < count; ++k) {
        const double a = heights[k], b = heights[k + 1];
        if (a >= 0) kept.add(polygon[k]);
        if (a * b < 0)
            kept.add(mixPoint3(polygon[k], polygon[k + 1 < count ? k + 1 : 0], a / (a - b)));
    }
    polygon = kept;
}

} // namespace korvane
