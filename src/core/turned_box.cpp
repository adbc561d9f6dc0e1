#include "core/turned_box.h"

namespace korvane {

PropTreeNode placedBox(const PropTreeNode& box, const Matrix4& placement) {
    PropTreeNode placed = box;
    placed.centre = transformPointMatrix4(box.centre, placement);
    for (Vec3& axis : placed.axes) axis = transformDirectionMatrix4(axis, placement);
    return placed;
}

Box boundsOfBox(const PropTreeNode& box, float margin) {
    Vec3 half;
    for (int k = 0; k < 3; ++k) {
        const Vec3 axis = box.axes[k];
        half += Vec3{std::abs(axis.x), std::abs(axis.y), std::abs(axis.z)} *
                (box.halfExtents[k] + margin);
    }
    return {box.centre - half, box.centre + half};
}

PropTreeNode boxAlongAxes(const Box& box) {
    const Vec3 half = (box.high - box.low) * 0.5f;
    return {
        box.low + half, {Vec3{1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, 0, 1}}, {half.x, half.y, half.z}};
}

} // namespace korvane
