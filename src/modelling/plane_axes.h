// Looks at a plane along its nearest axis, so that its points get two coordinates.
#pragma once

#include <cmath>

#include "core/vector.h"
#include "modelling/constrained_delaunay.h"

namespace korvane {

// The axis to which a direction is nearest.
inline int mainAxisOf(Vec3 direction) {
    const float x = std::abs(direction.x), y = std::abs(direction.y), z = std::abs(direction.z);
    return x >= y && x >= z ? 0 : y >= z ? 1 : 2;
}

class PlaneAxes {
public:
    // Faces that look along the normal run counter-clockwise.
    explicit PlaneAxes(Vec3 normal) {
        const int axis = mainAxisOf(normal);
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
