// Plain geometry, by which tests judge what was made or drawn.
#pragma once

#include <algorithm>
#include <vector>

#include "core/box.h"
#include "core/object_geometry.h"

namespace korvane {

inline std::vector<Vec3> worldPositionsOf(Object& object) {
    computeObjectWorldGeometry(object);
    std::vector<Vec3> positions;
    for (const Vertex& vertex : object.vertices) positions.push_back(vertex.worldPosition);
    return positions;
}

// Whether the way from one point to another meets the box.
inline bool isBlocked(Vec3 from, Vec3 to, const Box& box) {
    float enter = 0, leave = 1;
    for (int axis = 0; axis < 3; ++axis) {
        const float a = (box.low[axis] - from[axis]) / (to[axis] - from[axis]);
        const float b = (box.high[axis] - from[axis]) / (to[axis] - from[axis]);
        enter = std::max(enter, std::min(a, b));
        leave = std::min(leave, std::max(a, b));
    }
    return enter < leave;
}

} // namespace korvane
