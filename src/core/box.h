// The smallest upright box around points.
#pragma once

#include <algorithm>

#include "core/object.h"

namespace korvane {

struct Box {
    Vec3 low, high;

    void include(Vec3 p) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    }

    Box grown(float by) const { return {low - Vec3{by, by, by}, high + Vec3{by, by, by}}; }

    bool touches(const Box& box) const {
        return low.x <= box.high.x && box.low.x <= high.x && low.y <= box.high.y &&
               box.low.y <= high.y && low.z <= box.high.z && box.low.z <= high.z;
    }

    bool holds(const Box& box) const {
        return low.x <= box.low.x && box.high.x <= high.x && low.y <= box.low.y &&
               box.high.y <= high.y && low.z <= box.low.z && box.high.z <= high.z;
    }
};

// Of the local positions, or of others that the vertices hold.
inline Box boundingBox(const Object& object, Vec3 Vertex::*position = &Vertex::localPosition) {
    if (object.vertices.empty()) return {};
    Box box{object.vertices[0].*position, object.vertices[0].*position};
    for (const Vertex& vertex : object.vertices) box.include(vertex.*position);
    return box;
}

} // namespace korvane
