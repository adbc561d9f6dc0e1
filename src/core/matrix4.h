// Placements. Row-major, and points are row vectors on the left: p' = p × M. Rows 0 to 2 hold
// the images of the axes, row 3 the translation. Functions that take a `Matrix4&` append a
// transform, M = M × T: what is called last acts last on a point.
#pragma once

#include <array>

#include "core/quaternion.h"
#include "core/vector.h"

namespace korvane {

// A fresh matrix is the identity.
struct Matrix4 {
    std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    constexpr float& operator[](int element) { return m[element]; }
    constexpr float operator[](int element) const { return m[element]; }
    constexpr float& operator()(int row, int column) { return m[4 * row + column]; }
    constexpr float operator()(int row, int column) const { return m[4 * row + column]; }
    friend constexpr bool operator==(const Matrix4&, const Matrix4&) = default;
};

constexpr Matrix4 multiplyMatrix4(const Matrix4& a, const Matrix4& b) {
    Matrix4 product;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            product(r, c) =
                a(r, 0) * b(0, c) + a(r, 1) * b(1, c) + a(r, 2) * b(2, c) + a(r, 3) * b(3, c);
    return product;
}

constexpr Matrix4 operator*(const Matrix4& a, const Matrix4& b) { return multiplyMatrix4(a, b); }

constexpr Vec3 transformPointMatrix4(Vec3 p, const Matrix4& m) {
    return {p.x * m[0] + p.y * m[4] + p.z * m[8] + m[12],
            p.x * m[1] + p.y * m[5] + p.z * m[9] + m[13],
            p.x * m[2] + p.y * m[6] + p.z * m[10] + m[14]};
}

// Without the translation: for normals, axes and speeds.
constexpr Vec3 transformDirectionMatrix4(Vec3 d, const Matrix4& m) {
    return {d.x * m[0] + d.y * m[4] + d.z * m[8], d.x * m[1] + d.y * m[5] + d.z * m[9],
            d.x * m[2] + d.y * m[6] + d.z * m[10]};
}

// Divides by the resulting w, which becomes 1.
constexpr Vec4 projectPointMatrix4(Vec4 p, const Matrix4& m) {
    const auto column = [&](int c) {
        return p.x * m(0, c) + p.y * m(1, c) + p.z * m(2, c) + p.w * m(3, c);
    };
    const float w = column(3);
    return {column(0) / w, column(1) / w, column(2) / w, 1.0f};
}

// The values taken column by column.
constexpr Matrix4 setMatrix4Transposed(const Matrix4& values) {
    Matrix4 transposed;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c) transposed(r, c) = values(c, r);
    return transposed;
}

// For poses of models whose axes have the other handedness.
constexpr Matrix4 setMatrix4NegatedYZColumns(Matrix4 values) {
    for (int r = 0; r < 4; ++r)
        for (int c = 1; c < 3; ++c) values(r, c) = -values(r, c);
    return values;
}

constexpr void translateMatrix4(Matrix4& m, Vec3 by) {
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 3; ++c) m(r, c) += m(r, 3) * by[c];
}

constexpr void scaleMatrix4(Matrix4& m, Vec3 by) {
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 3; ++c) m(r, c) *= by[c];
}

// The rotation of an object's `rotation` field: about X, then Y, then Z, each clockwise for
// somebody who looks against the axis.
void rotateMatrix4EulerDegrees(Matrix4& m, Vec3 degrees);
void rotateMatrix4EulerRadians(Matrix4& m, Vec3 radians);

// The quaternion is used as it is: one that is not of length 1 also scales.
void applyQuaternionToMatrix4(Matrix4& m, Quaternion q);
inline void rotateMatrix4ByQuaternion(Matrix4& m, Quaternion q) { applyQuaternionToMatrix4(m, q); }

// --- For programs on the engine. The modeller calls none of these. ---

// Counter-clockwise, so opposite to rotateMatrix4EulerRadians. The axis must have length 1.
void rotateMatrix4AxisAngle(Matrix4& m, Vec3 axis, float radians);

} // namespace korvane
