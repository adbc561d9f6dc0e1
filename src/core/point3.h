// Points and directions in double precision, for geometry that must decide the same way far from
// the origin as near it.
#pragma once

#include <cmath>

#include "core/vector.h"

namespace korvane {

struct Point3 {
    double x = 0, y = 0, z = 0;

    constexpr double operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
};

constexpr Point3 toPoint3(Vec3 v) { return {v.x, v.y, v.z}; }
constexpr Vec3 toVec3(Point3 p) { return {float(p.x), float(p.y), float(p.z)}; }

constexpr Point3 operator+(Point3 a, Point3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Point3 operator-(Point3 a, Point3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Point3 operator*(Point3 a, double s) { return {a.x * s, a.y * s, a.z * s}; }

constexpr double dotPoint3(Point3 a, Point3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Point3 crossPoint3(Point3 a, Point3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double lengthPoint3(Point3 a) { return std::sqrt(dotPoint3(a, a)); }
constexpr Point3 mixPoint3(Point3 a, Point3 b, double t) { return a + (b - a) * t; }

// A direction without length stays so.
inline Point3 normalizePoint3(Point3 a) {
    const double length = lengthPoint3(a);
    return length > 0 ? a * (1 / length) : a;
}

struct Plane {
    constexpr double heightOf(Point3 p) const { return dotPoint3(normal, p - place); }

    Point3 normal, place; // any of its points
};

} // namespace korvane
