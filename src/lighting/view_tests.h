// Whether something may show in the picture. Neither test ever hides what is seen.
#pragma once

#include "core/box.h"
#include "render/render_device.h"

namespace korvane {

// The near plane and the four sides, with the normals inwards.
struct ViewFrustum {
    std::array<Vec4, 5> planes{};
};

// Of the camera that is set, for what is drawn through `mirror`.
ViewFrustum currentViewFrustum(const RenderDevice& device, const Matrix4& mirror = {});

bool isPointInViewFrustum(const ViewFrustum& frustum, Vec3 point, float radius);
bool isWorldObjectBoxVisible(const ViewFrustum& frustum, const Box& box);

inline float planeSide(Vec4 plane, Vec3 p) {
    return dotVec3({plane.x, plane.y, plane.z}, p) + plane.w;
}

inline Vec4 unitPlane(Vec4 plane) {
    const float length = lengthVec3({plane.x, plane.y, plane.z});
    if (!(length > 0)) return plane;
    return {plane.x / length, plane.y / length, plane.z / length, plane.w / length};
}

} // namespace korvane
