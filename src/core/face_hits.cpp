#include "core/face_hits.h"

#include <array>
#include <cmath>

#include "core/precision.h"

namespace korvane {
namespace {

using Point = std::array<double, 3>;

Point toDouble(Vec3 p) { return {p.x, p.y, p.z}; }
Point minus(const Point& a, const Point& b) { return {a[0] - b[0], a[1] - b[1], a[2] - b[2]}; }
double dot(const Point& a, const Point& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
Point cross(const Point& a, const Point& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

// The plane is taken from the corners: scaling and mirroring leave the stored normals behind.
std::optional<FaceHit> crossFace(const Object& object, uint32_t face, Vec3 p0, Vec3 p1,
                                 float overshoot) {
    const Face& record = object.faces[face];
    Point corners[3];
    for (int k = 0; k < 3; ++k) corners[k] = toDouble(object.corner(record, k).worldPosition);
    const Point normal = cross(minus(corners[2], corners[0]), minus(corners[1], corners[0]));
    const Point start = toDouble(p0), end = toDouble(p1);
    const double d0 = dot(normal, minus(start, corners[0]));
    const double d1 = dot(normal, minus(end, corners[0]));
    if (!(d0 * d1 < 0)) return {};

    const double t = -d0 / (d1 - d0);
    Point crossing;
    for (int axis = 0; axis < 3; ++axis) crossing[axis] = (1 - t) * start[axis] + t * end[axis];
    const double limit = overshoot > 0 ? -overshoot * std::sqrt(dot(normal, normal)) : 0;
    for (int k = 0; k < 3; ++k) {
        const Point& from = corners[k];
        const Point along = minus(corners[(k + 1) % 3], from);
        if (!(dot(cross(minus(crossing, from), along), normal) >= limit)) return {};
    }
    return FaceHit{face,
                   {float(crossing[0]), float(crossing[1]), float(crossing[2])},
                   float(t),
                   record.worldNormal};
}

std::optional<FaceHit> findFirst(const Object& object, Vec3 p0, Vec3 p1, Vec3 q, float overshoot) {
    const float nearest = lengthVec3(q - p0);
    for (uint32_t face = 0; face < object.faceCount(); ++face) {
        const auto hit = crossFace(object, face, p0, p1, overshoot);
        if (hit && lengthVec3(hit->point - p0) > nearest) return hit;
    }
    return {};
}

} // namespace

std::optional<FaceHit> segmentCrossesFace(const Object& object, uint32_t face, Vec3 p0, Vec3 p1) {
    return crossFace(object, face, p0, p1, 0);
}

std::optional<FaceHit> segmentCrossesFaceTolerant(const Object& object, uint32_t face, Vec3 p0,
                                                  Vec3 p1) {
    return crossFace(object, face, p0, p1, precision.distanceEpsilon);
}

std::optional<FaceHit> findFirstFaceHit(const Object& object, Vec3 p0, Vec3 p1, Vec3 q) {
    return findFirst(object, p0, p1, q, 0);
}

std::optional<FaceHit> findFirstFaceHitTolerant(const Object& object, Vec3 p0, Vec3 p1, Vec3 q) {
    return findFirst(object, p0, p1, q, precision.distanceEpsilon);
}

} // namespace korvane
