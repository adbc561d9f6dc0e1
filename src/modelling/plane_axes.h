// Looks at a plane along its nearest axis, so that its points get two coordinates.
#pragma once

#include <cmath>

#include "core/vector.h"
#include "modelling/constrained_delaunay.h"

namespace korvane {

class PlaneAxes {
public:
    // Faces that look along the normal run counter-clockwise.
    explicit PlaneAxes(Vec3 normal) {
        const float x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
        const int axis = x >= y && x >= z ? 0 : y >= z ? 1 : 2;
        u_ = (axis + 2) % 3;
        v_ = (axis + 1) % 3;
        if (normal[axis] < 0) std::swap(u_, v_);
    }

    template <class Position>
    PlanePoint placeOf(const Position& position) const {
        return {double(position[u_]), double(position[v_])};
    }

private:
    int u_ = 0, v_ = 1;
};

} // namespace korvane
