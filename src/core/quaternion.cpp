#include "core/quaternion.h"

#include "core/precision.h"

namespace korvane {

Quaternion quaternionFromAxisAngle(Vec3 axis, float angle) {
    axis = normalizeVec3(axis);
    const double half = double(angle) / 2;
    const float s = static_cast<float>(std::sin(half));
    return {static_cast<float>(std::cos(half)), s * axis.x, s * axis.y, s * axis.z};
}

Quaternion eulerDegreesToQuaternion(Vec3 degrees) {
    const auto about = [](Vec3 axis, float angle) {
        return quaternionFromAxisAngle(axis, angle * -3.1415927f / 180.0f);
    };
    return multiplyQuaternion(
        multiplyQuaternion(about({0, 0, 1}, degrees.z), about({0, 1, 0}, degrees.y)),
        about({1, 0, 0}, degrees.x));
}

Quaternion slerpQuaternion(Quaternion from, Quaternion to, float t) {
    const double cosine = double(from.w) * to.w + double(from.x) * to.x + double(from.y) * to.y +
                          double(from.z) * to.z;
    // Opposite quaternions are one orientation, and between equal ones the sine is 0.
    if (1 + cosine <= precision.weldEpsilon) return (1 - t) * from + -t * to;
    if (1 - cosine <= precision.weldEpsilon) return (1 - t) * from + t * to;
    const double angle = std::acos(cosine);
    const auto scale = [&](double part) {
        return static_cast<float>(std::sin(part * angle) / std::sin(angle));
    };
    return scale(1.0 - t) * from + scale(t) * to;
}

} // namespace korvane
