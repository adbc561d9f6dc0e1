#include "core/face_hits.h"

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {
namespace {

// The plane is taken from the corners: scaling and mirroring leave the stored normals behind.
std::optional<FaceHit> crossFace(const Object& object, uint32_t face, Vec3 p0, Vec3 p1,
                                 float overshoot) {
    const Face& record = object.faces[face];
    Point3 corners[3];
    for (int k = 0; k < 3; ++k) corners[k] = toPoint3(object.corner(record, k).worldPosition);
    const Point3 normal = crossPoint3(corners[2] - corners[0], corners[1] - corners[0]);
    const Point3 start = toPoint3(p0), end = toPoint3(p1);
    const double d0 = dotPoint3(normal, start - corners[0]);
    const double d1 = dotPoint3(normal, end - corners[0]);
    if (!(d0 * d1 < 0)) return {};

    const double t = -d0 / (d1 - d0);
    const Point3 crossing = start * (1 - t) + end * t;
    const double limit = overshoot > 0 ? -overshoot * lengthPoint3(normal) : 0;
    for (int k = 0; k < 3; ++k) {
        const Point3 from = corners[k], along = corners[(k + 1) % 3] - from;
        if (!(dotPoint3(crossPoint3(crossing - from, along), normal) >= limit)) return {};
    }
    return FaceHit{face, toVec3(crossing), float(t), record.worldNormal};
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
