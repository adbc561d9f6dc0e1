#include "lighting/view_tests.h"

#include <algorithm>

namespace korvane {
namespace {

// For what rounding moves, far from the origin.
constexpr float margin = 0.05f;

} // namespace

ViewFrustum currentViewFrustum(const RenderDevice& device, const Matrix4& mirror) {
    const Matrix4 m = mirror * device.viewMatrix * device.projectionMatrix;
    // A projected coordinate, plus so many times w.
    const auto plane = [&](int column, float sign, float w) {
        const auto term = [&](int row) { return sign * m(row, column) + w * m(row, 3); };
        return unitPlane({term(0), term(1), term(2), term(3)});
    };
    return {{plane(2, 1, 0), plane(0, 1, 1), plane(0, -1, 1), plane(1, 1, 1), plane(1, -1, 1)}};
}

bool isPointInViewFrustum(const ViewFrustum& frustum, Vec3 point, float radius) {
    return std::ranges::none_of(
        frustum.planes, [&](Vec4 plane) { return planeSide(plane, point) < -radius - margin; });
}

bool isWorldObjectBoxVisible(const ViewFrustum& frustum, const Box& box) {
    return std::ranges::none_of(frustum.planes, [&](Vec4 plane) {
        const Vec3 innermost{plane.x > 0 ? box.high.x : box.low.x,
                             plane.y > 0 ? box.high.y : box.low.y,
                             plane.z > 0 ? box.high.z : box.low.z};
        return planeSide(plane, innermost) < -margin;
    });
}

} // namespace korvane
