// Points, directions, texture coordinates and planes. A fresh vector is zero.
#pragma once

#include <array>
#include <cmath>

namespace korvane {

struct Vec2 {
    float x = 0, y = 0;

    friend constexpr bool operator==(const Vec2&, const Vec2&) = default;
};

struct Vec3 {
    float x = 0, y = 0, z = 0;

    // Axis 0, 1 or 2.
    constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    friend constexpr bool operator==(const Vec3&, const Vec3&) = default;
};

// A homogeneous point, or the plane x·px + y·py + z·pz + w = 0.
struct Vec4 {
    float x = 0, y = 0, z = 0, w = 0;

    friend constexpr bool operator==(const Vec4&, const Vec4&) = default;
};

constexpr Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
constexpr Vec2 operator/(Vec2 a, float s) { return {a.x / s, a.y / s}; }

constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Vec3 operator-(Vec3 a) { return {-a.x, -a.y, -a.z}; }
constexpr Vec3 operator*(Vec3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr Vec3 operator*(float s, Vec3 a) { return a * s; }
// Multiplies by the reciprocal, unlike the divisions of the other vectors.
constexpr Vec3 operator/(Vec3 a, float s) { return a * (1.0f / s); }
constexpr Vec3& operator+=(Vec3& a, Vec3 b) { return a = a + b; }
constexpr Vec3& operator-=(Vec3& a, Vec3 b) { return a = a - b; }
constexpr Vec3& operator*=(Vec3& a, float s) { return a = a * s; }

constexpr Vec4 operator+(Vec4 a, Vec4 b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }
constexpr Vec4 operator-(Vec4 a, Vec4 b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }
constexpr Vec4 operator*(float s, Vec4 a) { return {s * a.x, s * a.y, s * a.z, s * a.w}; }
constexpr Vec4 operator/(Vec4 a, float s) { return {a.x / s, a.y / s, a.z / s, a.w / s}; }

constexpr float dotVec3(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

constexpr Vec3 crossVec3(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline float lengthVec2(Vec2 a) { return std::sqrt(a.x * a.x + a.y * a.y); }
inline float lengthVec3(Vec3 a) { return std::sqrt(dotVec3(a, a)); }

// The vector with length 1. A zero vector stays zero.
[[nodiscard]] inline Vec3 normalizeVec3(Vec3 a) {
    const float length = lengthVec3(a);
    return length > 0 ? a * (1.0f / length) : a;
}

// --- For programs on the engine. The modeller calls none of these. ---

[[nodiscard]] inline Vec2 normalizeVec2(Vec2 a) {
    const float length = lengthVec2(a);
    return length > 0 ? a * (1.0f / length) : a;
}

// The same plane with a normal of length 1. A plane without a normal stays as it is.
[[nodiscard]] inline Vec4 normalizePlane(Vec4 plane) {
    const float length = lengthVec3({plane.x, plane.y, plane.z});
    return length > 0 ? plane / length : plane;
}

[[nodiscard]] inline std::array<double, 4> normalizePlaneDouble(std::array<double, 4> plane) {
    const auto [a, b, c, d] = plane;
    const double length = std::sqrt(a * a + b * b + c * c);
    if (length > 0) plane = {a / length, b / length, c / length, d / length};
    return plane;
}

} // namespace korvane
