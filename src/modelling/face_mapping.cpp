#include "modelling/face_mapping.h"

#include <algorithm>

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {

FaceMapping::FaceMapping(const Object& object, const Face& face) {
    const Vertex *a = &object.corner(face, 0), *b = &object.corner(face, 1),
                 *c = &object.corner(face, 2);
    const Point3 u = toPoint3(b->localPosition) - toPoint3(a->localPosition);
    const Point3 v = toPoint3(c->localPosition) - toPoint3(a->localPosition);
    const Point3 normal = crossPoint3(u, v);
    const double squared = std::max(dotPoint3(normal, normal), 1e-60);
    origin_ = a->localPosition;
    towardsB_ = toVec3(crossPoint3(v, normal) * (1 / squared));
    towardsC_ = toVec3(crossPoint3(normal, u) * (1 / squared));
    uv_ = {a->uv, b->uv - a->uv, c->uv - a->uv};
    lightmapUv_ = {a->lightmapUv, b->lightmapUv - a->lightmapUv, c->lightmapUv - a->lightmapUv};
}

bool FaceMapping::isContinuedOn(const Object& object, const Face& other) const {
    for (int k = 0; k < 3; ++k) {
        const Vertex& corner = object.corner(other, k);
        for (const Vec2 apart : {uvAt(corner.localPosition) - corner.uv,
                                 lightmapUvAt(corner.localPosition) - corner.lightmapUv})
            if (!(lengthVec2(apart) < precision.planeEpsilon)) return false;
    }
    return true;
}

Vec2 FaceMapping::mixAt(Vec3 position, const std::array<Vec2, 3>& corners) const {
    const Vec3 from = position - origin_;
    return corners[0] + corners[1] * dotVec3(from, towardsB_) +
           corners[2] * dotVec3(from, towardsC_);
}

bool hasSameMaterial(const Face& a, const Face& b) {
    return a.texture == b.texture && a.texture2 == b.texture2 && a.lightmap == b.lightmap &&
           a.selectMark == b.selectMark;
}

} // namespace korvane
