#include "core/face_walks.h"

#include <algorithm>
#include <cmath>

#include "core/precision.h"

namespace korvane {
namespace {

// `mark` is the field that the walk writes, 0 where it has not been.
template <class Mark, class Passes>
MarkedFaces walk(Object& object, const FaceNeighbours& neighbours, uint32_t seed, Mark Face::*mark,
                 Mark value, Passes passes) {
    if (value == 0 || object.faces[seed].*mark != 0) return {};
    object.faces[seed].*mark = value;
    MarkedFaces marked{seed};
    for (size_t i = 0; i < marked.size(); ++i) {
        for (const int32_t neighbour : neighbours[marked[i]]) {
            if (neighbour < 0) continue;
            Face& face = object.faces[neighbour];
            if (face.*mark != 0 || !passes(face)) continue;
            face.*mark = value;
            marked.push_back(uint32_t(neighbour));
        }
    }
    std::sort(marked.begin(), marked.end());
    return marked;
}

// Faces without a direction of their own go with any region.
bool isWithin(const Face& face, Vec3 normal, float cosine) {
    return dotVec3(normal, face.normal) > cosine || lengthVec3(face.normal) < 0.1f;
}

float planeOffset(const Object& object, const Face& face, Vec3 normal) {
    return dotVec3(object.corner(face, 0).localPosition, normal);
}

} // namespace

MarkedFaces tagConnectedFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                              uint32_t tag) {
    return walk(object, neighbours, seed, &Face::tag, tag, [](const Face&) { return true; });
}

MarkedFaces tagCoplanarFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                             uint32_t tag) {
    const Vec3 normal = object.faces[seed].normal;
    const float cosine = 1 - precision.distanceEpsilon;
    return walk(object, neighbours, seed, &Face::tag, tag,
                [&](const Face& face) { return isWithin(face, normal, cosine); });
}

MarkedFaces tagFacesWithinAngle(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                uint32_t tag) {
    const Vec3 normal = object.faces[seed].normal;
    return walk(object, neighbours, seed, &Face::tag, tag,
                [&](const Face& face) { return isWithin(face, normal, 0.8f); });
}

MarkedFaces tagSameMaterialFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                 uint32_t tag) {
    const Face like = object.faces[seed];
    const float cosine = 1 - 0.1f * precision.distanceEpsilon;
    return walk(object, neighbours, seed, &Face::tag, tag, [&](const Face& face) {
        return face.texture == like.texture && face.lightmap == like.lightmap &&
               face.savedTag == like.savedTag && dotVec3(like.normal, face.normal) > cosine;
    });
}

MarkedFaces regroupTaggedCoplanarFaces(Object& object, const FaceNeighbours& neighbours,
                                       uint32_t seed, uint16_t group, uint32_t tag) {
    if (object.faces[seed].tag != tag) return {};
    const Vec3 normal = object.faces[seed].normal;
    const float cosine = 1 - precision.distanceEpsilon;
    return walk(object, neighbours, seed, &Face::group, group, [&](const Face& face) {
        return face.tag == tag && isWithin(face, normal, cosine);
    });
}

void tagFacesInSeedPlane(Object& object, uint32_t seed, uint32_t tag) {
    const Vec3 normal = object.faces[seed].normal;
    const float offset = planeOffset(object, object.faces[seed], normal);
    for (Face& face : object.faces) {
        if (face.tag != 0) continue;
        const bool hasNormal = lengthVec3(face.normal) > 0.5f;
        if (hasNormal && !(dotVec3(normal, face.normal) > 0.999f)) continue;
        const float other = planeOffset(object, face, hasNormal ? face.normal : normal);
        if (std::abs(offset - other) < precision.distanceEpsilon) face.tag = tag;
    }
    object.faces[seed].tag = tag;
}

void groupFacesInSeedPlane(Object& object, uint32_t seed, uint16_t group) {
    const Vec3 normal = object.faces[seed].normal;
    const float offset = planeOffset(object, object.faces[seed], normal);
    for (Face& face : object.faces) {
        const float other = planeOffset(object, face, face.normal);
        if (face.group == 0 && dotVec3(normal, face.normal) > 1 - precision.distanceEpsilon &&
            std::abs(offset - other) < precision.weldEpsilon)
            face.group = group;
    }
    object.faces[seed].group = group;
}

} // namespace korvane
