#include "core/face_hits.h"

#include "core/precision.h"
#include "core/triangle.h"

namespace korvane {
namespace {

// The plane is taken from the corners: scaling and mirroring leave the stored normals behind.
std::optional<FaceHit> crossFace(const Object& object, uint32_t face, Vec3 p0, Vec3 p1,
                                 float overshoot) {
    const Face& record = object.faces[face];
    const auto crossing = segmentCrossesTriangle(cornersOfFace(object, record), p0, p1, overshoot);
    if (!crossing) return {};
    return FaceHit{face, crossing->point, crossing->parameter, record.worldNormal};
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
