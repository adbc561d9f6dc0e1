// How the vertices of a mesh follow its bones.
#pragma once

#include <array>
#include <cstdint>

#include "animation/bone_poses.h"
#include "core/object.h"

namespace korvane {

// Between the id of a bone and the byte by which a vertex names it: a matrix takes four registers.
constexpr uint8_t boneByte(int32_t id) { return uint8_t(4 * id); }
constexpr int32_t boneOfByte(uint8_t byte) { return byte / 4; }

struct VertexSkin {
    std::array<int32_t, 2> bones{};
    std::array<float, 2> weights{1, 0}; // they sum to 1
};

// All that draws or poses goes by this, whatever else the vertex holds. A vertex without weights,
// and an id without a bone, follow bone 0.
inline VertexSkin skinOf(const Vertex& vertex, size_t boneCount) {
    const float sum = vertex.boneWeights[0] + vertex.boneWeights[1];
    if (!(sum > 0)) return {};
    const auto bone = [&](int k) {
        const int32_t id = boneOfByte(vertex.boneIndices[k]);
        return size_t(id) < boneCount ? id : 0;
    };
    const float first = vertex.boneWeights[0] / sum;
    return {{bone(0), bone(1)}, {first, 1 - first}};
}

inline void tieVertexToBone(Vertex& vertex, int32_t bone) {
    vertex.boneIndices = {boneByte(bone), 0, 0, 0};
    vertex.boneWeights = {1, 0, 0, 0};
}

// Writes the local positions and vertex normals of `result`, which is a copy of the mesh of
// `source`. Normals between two bones are a little short; those of the faces stay as they are.
void poseVertices(const Object& source, const BonePalette& palette, Object& result);

// Each vertex takes bones and weights from the nearest one of `source`. The matrix leads from the
// local space of the mesh to that of the source.
enum class SkinTakers { all, thoseWithoutWeights };
void takeNearestSkin(Object& mesh, const Matrix4& toSource, const Object& source,
                     SkinTakers takers);

// Softens a skin of one bone for each vertex where two bones meet.
void smoothSkinAttribution(Object& object);

} // namespace korvane
