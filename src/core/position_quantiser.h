// Positions in 16 bits an axis, as steps across a box around them. The outermost positions lie on
// steps, so that what has been rounded once is not moved again.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

#include "core/object.h"

namespace korvane {

using QuantisedPosition = std::array<uint16_t, 3>;

struct PositionQuantiser {
    static constexpr float steps = 65535, stepsBeside = 324;

    Vec3 low{1e6f, 1e6f, 1e6f}, high{-1e6f, -1e6f, -1e6f};

    // The box of the points' positions, half a percent larger on every side.
    template <class Point>
    static PositionQuantiser around(const std::vector<Point>& points, Vec3 Point::*position) {
        PositionQuantiser box;
        for (const Point& point : points)
            for (int axis = 0; axis < 3; ++axis) {
                const float value = (point.*position)[axis];
                if (!std::isfinite(value)) continue;
                box.low[axis] = std::min(box.low[axis], value);
                box.high[axis] = std::max(box.high[axis], value);
            }
        const Vec3 margin = (box.high - box.low) * (stepsBeside / (steps - 2 * stepsBeside));
        return {box.low - margin, box.high + margin};
    }

    // To the nearest step. An axis without extent gives 0, and so does what is no number.
    QuantisedPosition quantise(Vec3 position) const {
        QuantisedPosition q{};
        for (int axis = 0; axis < 3; ++axis) {
            const float extent = high[axis] - low[axis];
            const float step = extent > 0 ? (position[axis] - low[axis]) / extent * steps : 0;
            if (step > 0) q[axis] = static_cast<uint16_t>(std::min(step + 0.5f, steps));
        }
        return q;
    }

    Vec3 restore(QuantisedPosition q) const {
        Vec3 position;
        for (int axis = 0; axis < 3; ++axis)
            position[axis] = (high[axis] - low[axis]) * (q[axis] / steps) + low[axis];
        return position;
    }
};

// Moves each position onto the step that stands for it: those of the mesh, or of each morph frame
// in a box of its own.
void snapVerticesToSteps(Object& object);
void snapFramesToSteps(Object& object);

} // namespace korvane
