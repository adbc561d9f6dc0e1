#include "core/matrix4.h"

namespace korvane {
namespace {

struct Turn {
    float c, s;

    explicit Turn(float radians)
        : c(static_cast<float>(std::cos(double(radians)))),
          s(static_cast<float>(std::sin(double(radians)))) {}
};

} // namespace

void rotateMatrix4EulerDegrees(Matrix4& m, Vec3 degrees) {
    const auto radians = [](float angle) { return angle * 3.1415927f / 180.0f; };
    rotateMatrix4EulerRadians(m, {radians(degrees.x), radians(degrees.y), radians(degrees.z)});
}

void rotateMatrix4EulerRadians(Matrix4& m, Vec3 radians) {
    const Turn x(radians.x), y(radians.y), z(radians.z);
    m = m * Matrix4{{z.c * y.c, -z.s * y.c, y.s, 0,                                           //
                     z.c * y.s * x.s + z.s * x.c, z.c * x.c - z.s * y.s * x.s, -y.c * x.s, 0, //
                     z.s * x.s - z.c * y.s * x.c, z.s * y.s * x.c + z.c * x.s, y.c * x.c, 0,  //
                     0, 0, 0, 1}};
}

void rotateMatrix4AxisAngle(Matrix4& m, Vec3 axis, float radians) {
    const auto [c, s] = Turn(radians);
    const auto [x, y, z] = axis;
    const float t = 1 - c;
    m = m * Matrix4{{t * x * x + c, t * x * y + z * s, t * x * z - y * s, 0, //
                     t * x * y - z * s, t * y * y + c, t * y * z + x * s, 0, //
                     t * x * z + y * s, t * y * z - x * s, t * z * z + c, 0, //
                     0, 0, 0, 1}};
}

void applyQuaternionToMatrix4(Matrix4& m, Quaternion q) {
    const auto [w, x, y, z] = q;
    m = m * Matrix4{{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y), 0, //
                     2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x), 0, //
                     2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y), 0, //
                     0, 0, 0, 1}};
}

} // namespace korvane
