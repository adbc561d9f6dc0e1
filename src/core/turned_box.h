// What the box around a body can tell, and that of any object.
#pragma once

#include "core/box.h"
#include "core/prop.h"

namespace korvane {

inline float leastHalfExtent(const PropTreeNode& box) {
    return std::min({box.halfExtents[0], box.halfExtents[1], box.halfExtents[2]});
}

// How far the box reaches from its centre along a unit direction.
inline float extentAlong(const PropTreeNode& box, Vec3 direction, float margin = 0) {
    return std::abs(dotVec3(box.axes[0], direction)) * (box.halfExtents[0] + margin) +
           std::abs(dotVec3(box.axes[1], direction)) * (box.halfExtents[1] + margin) +
           std::abs(dotVec3(box.axes[2], direction)) * (box.halfExtents[2] + margin);
}

// Between the world and the frame of a box.
inline Vec3 toBoxAxes(const PropTreeNode& box, Vec3 v) {
    return {dotVec3(box.axes[0], v), dotVec3(box.axes[1], v), dotVec3(box.axes[2], v)};
}
inline Vec3 fromBoxAxes(const PropTreeNode& box, Vec3 v) {
    return box.axes[0] * v.x + box.axes[1] * v.y + box.axes[2] * v.z;
}

PropTreeNode placedBox(const PropTreeNode& box, const Matrix4& placement);
Box boundsOfBox(const PropTreeNode& box, float margin);

// An upright box as a turned one.
PropTreeNode boxAlongAxes(const Box& box);

} // namespace korvane
