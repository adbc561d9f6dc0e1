#include "core/face_hits.h"

#include "core/box.h"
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

Box boxAround(const TriangleCorners& corners) {
    Box box{corners[0], corners[0]};
    box.include(corners[1]);
    box.include(corners[2]);
    return box;
}

std::optional<FaceHit> findFirst(const Object& object, Vec3 p0, Vec3 p1, Vec3 q, float overshoot) {
    const float nearest = lengthVec3(q - p0);
    const Box way = boxAround({p0, p1, p1});
    for (uint32_t face = 0; face < object.faceCount(); ++face) {
        // Most faces lie aside, which is seen sooner than that there is no crossing.
        if (overshoot == 0 && !way.touches(boxAround(cornersOfFace(object, object.faces[face]))))
            continue;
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
