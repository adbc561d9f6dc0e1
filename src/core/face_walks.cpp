#include "core/face_walks.h"

#include <algorithm>

#include "core/precision.h"

namespace korvane {
namespace {

template <class Passes>
MarkedFaces walk(Object& object, const FaceNeighbours& neighbours, uint32_t seed, uint32_t tag,
                 Passes passes) {
    if (tag == 0 || object.faces[seed].tag != 0) return {};
    object.faces[seed].tag = tag;
    MarkedFaces marked{seed};
    for (size_t i = 0; i < marked.size(); ++i) {
        for (const int32_t neighbour : neighbours[marked[i]]) {
            if (neighbour < 0) continue;
            Face& face = object.faces[neighbour];
            if (face.tag != 0 || !passes(face)) continue;
            face.tag = tag;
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

} // namespace

MarkedFaces tagConnectedFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                              uint32_t tag) {
    return walk(object, neighbours, seed, tag, [](const Face&) { return true; });
}

MarkedFaces tagCoplanarFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                             uint32_t tag) {
    const Vec3 normal = object.faces[seed].normal;
    const float cosine = 1 - precision.distanceEpsilon;
    return walk(object, neighbours, seed, tag,
                [&](const Face& face) { return isWithin(face, normal, cosine); });
}

MarkedFaces tagFacesWithinAngle(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                uint32_t tag) {
    const Vec3 normal = object.faces[seed].normal;
    return walk(object, neighbours, seed, tag,
                [&](const Face& face) { return isWithin(face, normal, 0.8f); });
}

MarkedFaces tagSameMaterialFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                 uint32_t tag) {
    const Face like = object.faces[seed];
    const float cosine = 1 - 0.1f * precision.distanceEpsilon;
    return walk(object, neighbours, seed, tag, [&](const Face& face) {
        return face.texture == like.texture && face.lightmap == like.lightmap &&
               face.savedTag == like.savedTag && dotVec3(like.normal, face.normal) > cosine;
    });
}

} // namespace korvane
