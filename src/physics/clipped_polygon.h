// A small convex polygon in the frame of a box, cut down to that box side by side.
#pragma once

#include <algorithm>
#include <array>
#include <initializer_list>
#include <span>

#include "core/vector.h"

namespace korvane {

class ClippedPolygon {
public:
    ClippedPolygon(std::initializer_list<Vec3> corners) {
        for (const Vec3 corner : corners) corners_[count_++] = corner;
    }

    // Keeps what lies within `half` of the origin along an axis.
    template <int axis>
    void keepWithin(float half) {
        keepBehind([half](Vec3 p) { return p[axis] - half; });
        keepBehind([half](Vec3 p) { return -p[axis] - half; });
    }

    std::span<const Vec3> corners() const { return {corners_.data(), count_}; }

private:
    static constexpr size_t room = 10; // a quad gains one corner at each side of the box

    template <class Distance>
    void keepBehind(Distance distance) {
        if (std::ranges::none_of(corners(), [&](Vec3 p) { return distance(p) > 0; })) return;
        const std::array<Vec3, room> old = corners_;
        const size_t oldCount = count_;
        count_ = 0;
        Vec3 from = old[oldCount - 1];
        for (const Vec3 to : std::span(old.data(), oldCount)) {
            const float a = distance(from), b = distance(to);
            if ((a > 0) != (b > 0)) add(from + (to - from) * (a / (a - b)));
            if (b <= 0) add(to);
            from = to;
        }
    }

    // Rounding can let a polygon that lies in a side cross it more than twice.
    void add(Vec3 corner) {
        if (count_ < room) corners_[count_++] = corner;
    }

    std::array<Vec3, room> corners_;
    size_t count_ = 0;
};

} // namespace korvane
