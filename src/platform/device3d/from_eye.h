// Vertex programs count places from a round place near the eye. Far from the origin of the scene,
// places would else be rounded so much that surfaces which touch show through each other. Near that
// origin they count from it, so there a program may take the transforms as they are.
#pragma once

#include <array>
#include <cmath>

#include "platform/device3d/device.h"

namespace korvane {

using Place = std::array<float, 3>;

// The place that a view puts at its origin. One that is flat has none.
inline Place eyeOf(const Device3d::Matrix& view) {
    const auto cross = [&](int a, int b) {
        const float *u = &view[4 * a], *v = &view[4 * b];
        return Place{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2],
                     u[0] * v[1] - u[1] * v[0]};
    };
    const Place across[3] = {cross(1, 2), cross(2, 0), cross(0, 1)};
    const float determinant =
        view[0] * across[0][0] + view[1] * across[0][1] + view[2] * across[0][2];
    Place eye{};
    for (int axis = 0; axis < 3 && determinant != 0; ++axis)
        for (int c = 0; c < 3; ++c) eye[axis] -= view[12 + c] * across[axis][c] / determinant;
    return eye;
}

inline Place originNearEye(const Device3d::Matrix& view) {
    constexpr float step = 64;
    Place origin = eyeOf(view);
    for (float& axis : origin) axis = std::round(axis / step) * step;
    return origin;
}

inline Device3d::Matrix placementFrom(const Place& origin, Device3d::Matrix world) {
    for (int row = 0; row < 4; ++row)
        for (int axis = 0; axis < 3; ++axis)
            world[4 * row + axis] -= world[4 * row + 3] * origin[axis];
    return world;
}

inline Device3d::Matrix viewFrom(const Place& origin, Device3d::Matrix view) {
    for (int c = 0; c < 3; ++c) {
        double rest = view[12 + c]; // of large numbers that cancel out
        for (int axis = 0; axis < 3; ++axis) rest += double(origin[axis]) * view[4 * axis + c];
        view[12 + c] = float(rest);
    }
    return view;
}

} // namespace korvane
