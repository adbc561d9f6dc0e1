// Where points of the scene lie in the picture.
#pragma once

#include <optional>

#include "render/render_device.h"

namespace korvane {

struct ScreenPoint {
    float x, y;     // pixels
    float depth;    // as the depth buffer has it, 0 to 1
    float distance; // along the direction of view
};

// With the camera as it is set now. Nothing for points beside or behind the eye.
class ScreenProjection {
public:
    explicit ScreenProjection(const RenderDevice& device, const Matrix4& world = {})
        : ScreenProjection(device, world, device.viewMatrix) {}

    ScreenProjection(const RenderDevice& device, const Matrix4& world, const Matrix4& view)
        : toScreen_(world * view * device.projectionMatrix * device.viewportMatrix),
          nearPlane_(device.nearPlane) {}

    std::optional<ScreenPoint> operator()(Vec3 p) const {
        const auto column = [&](int c) {
            return p.x * toScreen_(0, c) + p.y * toScreen_(1, c) + p.z * toScreen_(2, c) +
                   toScreen_(3, c);
        };
        const float w = column(3);
        if (w < nearPlane_) return std::nullopt;
        return ScreenPoint{column(0) / w, column(1) / w, column(2) / w, w};
    }

private:
    Matrix4 toScreen_;
    float nearPlane_;
};

} // namespace korvane
