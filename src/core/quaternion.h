// Rotations as quaternions, stored w first.
#pragma once

#include "core/vector.h"

namespace korvane {

// A fresh quaternion is no rotation.
struct Quaternion {
    float w = 1, x = 0, y = 0, z = 0;

    friend constexpr bool operator==(const Quaternion&, const Quaternion&) = default;
};

constexpr Quaternion operator+(Quaternion a, Quaternion b) {
    return {a.w + b.w, a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Quaternion operator*(float s, Quaternion a) {
    return {s * a.w, s * a.x, s * a.y, s * a.z};
}

constexpr Quaternion multiplyQuaternion(Quaternion a, Quaternion b) {
    return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z,
            a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x};
}

inline float lengthQuaternion(Quaternion q) {
    return std::sqrt(q.w * q.w + q.x * q.x + q.y * q.y + q.z * q.z);
}

// The angle is in radians; the axis may have any length.
Quaternion quaternionFromAxisAngle(Vec3 axis, float angle);

// The rotation that rotateMatrix4EulerDegrees makes of the same angles.
Quaternion eulerDegreesToQuaternion(Vec3 degrees);

// t = 0 gives `from`, t = 1 the orientation of `to`. Goes the long way round when the
// quaternions say so: keys of 0 and 270 degrees are meant as three quarters of a turn.
Quaternion slerpQuaternion(Quaternion from, Quaternion to, float t);

} // namespace korvane
