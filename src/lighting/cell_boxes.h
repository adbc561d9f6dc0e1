// How points and objects lie to the world box of a cell. The y axis points down.
#pragma once

#include <algorithm>

#include "core/box.h"
#include "core/object_kinds.h"

namespace korvane {

inline bool isExterior(const Object& cell) { return cell.attribute == kindExterior; }

inline Box worldBoxOf(const Object& object) {
    const auto [left, right, top, bottom, near, far] = object.worldBox;
    return {{left, top, near}, {right, bottom, far}};
}

inline Vec3 centreOf(const Box& box) { return (box.low + box.high) * 0.5f; }

// Both strictly: a point on a side of the box is outside.
inline bool isOverFootprint(Vec3 p, const Box& box) {
    return box.low.x < p.x && p.x < box.high.x && box.low.z < p.z && p.z < box.high.z;
}
inline bool isInsideBox(Vec3 p, const Box& box) {
    return isOverFootprint(p, box) && box.low.y < p.y && p.y < box.high.y;
}

// From the nearest point of the box to `p`.
inline Vec3 offsetFromBox(Vec3 p, const Box& box) {
    Vec3 offset;
    for (int axis = 0; axis < 3; ++axis)
        offset[axis] = p[axis] - std::min(std::max(p[axis], box.low[axis]), box.high[axis]);
    return offset;
}

// By the position of `a`.
inline bool isObjectOverObjectFootprint(const Object& a, const Object& b) {
    return &a != &b && isOverFootprint(a.position, worldBoxOf(b).grown(0.3f));
}
inline bool isObjectInsideObjectBounds(const Object& a, const Object& b, float margin) {
    return &a != &b && isInsideBox(a.position, worldBoxOf(b).grown(margin));
}

} // namespace korvane
