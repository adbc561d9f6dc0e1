// The bones of a world object. The skin is in the object's vertices; the matrices of a pose are
// computed where they are needed.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/matrix4.h"
#include "core/quaternion.h"

namespace korvane {

constexpr int maxBones = 64; // a vertex holds the id × 4 in a byte
constexpr int maxBoneChildren = 16;
constexpr int maxBoneNodes = 32; // pivot nodes of one object
constexpr int boneKeyCount = 128;

// A joint. Its id is its place in the list that holds it.
struct BoneNode {
    Vec3 position;      // in the object's local space
    Vec3 eulerRotation; // degrees, applied before `rotation`
    Quaternion rotation;
    Vec3 savedEulerRotation; // a pose to come back to, which no file keeps
    Quaternion savedRotation;
    std::array<Vec3, boneKeyCount> eulerKeys{};
    std::array<Quaternion, boneKeyCount> rotationKeys{};
    int32_t parent = -1; // only written back to files: `children` alone make the tree
    std::vector<int32_t> children;
};

struct Skeleton {
    std::vector<BoneNode> bones;      // at least one, a tree from bone 0
    std::vector<Matrix4> restPalette; // as read from a file; empty means identities
    Vec3 position, rotation;          // of the object when the skeleton was made
    bool converted = false;           // bound to the mesh, which it does not move before
};

} // namespace korvane
