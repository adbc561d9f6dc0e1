#include "animation/bone_tree.h"

#include <algorithm>
#include <cmath>

#include "core/matrix_builders.h"

namespace korvane {
namespace {

void appendSubtree(std::span<const BoneNode> bones, int32_t bone, std::vector<int32_t>& list) {
    if (std::ranges::find(list, bone) != list.end()) return;
    list.push_back(bone);
    for (const int32_t child : bones[bone].children) appendSubtree(bones, child, list);
}

// What the matrix does to an axis of rotation: it turns, but does not stretch, and a mirror
// reverses the sense. The mean of a matrix and its transposed inverse has less of the stretch.
Matrix4 turnOfAxes(Matrix4 turn) {
    constexpr int steps = 32;
    for (int step = 0; step < steps; ++step) {
        const auto other = inverseTransposeMatrix3Of4(turn);
        if (!other) return {};
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c) turn(r, c) = (turn(r, c) + (*other)(r, c)) / 2;
    }
    const auto row = [&](int r) { return Vec3{turn(r, 0), turn(r, 1), turn(r, 2)}; };
    if (dotVec3(crossVec3(row(0), row(1)), row(2)) < 0) scaleMatrix4(turn, {-1, -1, -1});
    return turn;
}

bool keepsAxes(const Matrix4& turn) {
    constexpr float rounding = 1e-5f;
    return std::abs(turn(0, 1)) + std::abs(turn(0, 2)) + std::abs(turn(1, 2)) < rounding;
}

// Angles about axes that are no longer the bone's own go into the quaternion.
void turnRotation(Vec3& euler, Quaternion& rotation, const Matrix4& turn) {
    if (keepsAxes(turn)) {
        for (int axis = 0; axis < 3; ++axis)
            if (turn(axis, axis) < 0) euler[axis] = 0 - euler[axis];
    } else if (euler != Vec3{}) {
        rotation = multiplyQuaternion(rotation, eulerDegreesToQuaternion(euler));
        euler = {};
    }
    const Vec3 axis = transformDirectionMatrix4({rotation.x, rotation.y, rotation.z}, turn);
    rotation = {rotation.w, axis.x, axis.y, axis.z};
}

using Bones = std::span<const BoneNode>;

float lowestOfSubtree(Bones bones, int32_t bone, float start, float Vec3::*axis) {
    for (const int32_t id : listBoneSubtree(bones, bone))
        start = std::min(start, bones[id].position.*axis);
    return start;
}

float highestOfSubtree(Bones bones, int32_t bone, float start, float Vec3::*axis) {
    for (const int32_t id : listBoneSubtree(bones, bone))
        start = std::max(start, bones[id].position.*axis);
    return start;
}

float farthestOfSubtree(Bones bones, int32_t bone, float start, float Vec3::*axis) {
    return std::max(highestOfSubtree(bones, bone, start, axis),
                    -lowestOfSubtree(bones, bone, -start, axis));
}

} // namespace

std::vector<int32_t> listBoneSubtree(std::span<const BoneNode> bones, int32_t bone) {
    std::vector<int32_t> list;
    list.reserve(bones.size());
    if (size_t(bone) < bones.size()) appendSubtree(bones, bone, list);
    return list;
}

int32_t findBoneParent(std::span<const BoneNode> bones, int32_t bone) {
    const auto parent = std::ranges::find_if(
        bones, [&](const BoneNode& other) { return std::ranges::count(other.children, bone) > 0; });
    return parent == bones.end() ? -1 : int32_t(parent - bones.begin());
}

bool removeBoneChild(BoneNode& bone, int32_t child) {
    const auto found = std::find(bone.children.rbegin(), bone.children.rend(), child);
    if (found == bone.children.rend()) return false;
    *found = bone.children.back();
    bone.children.pop_back();
    return true;
}

void translateBoneSubtree(std::span<BoneNode> bones, int32_t bone, Vec3 way) {
    for (const int32_t moved : listBoneSubtree(bones, bone)) bones[moved].position += way;
}

bool lengthenBoneToOnlyChild(std::span<BoneNode> bones, int32_t bone, float amount) {
    if (bones[bone].children.size() != 1) return false;
    const int32_t child = bones[bone].children[0];
    const Vec3 way = normalizeVec3(bones[child].position - bones[bone].position) * amount;
    translateBoneSubtree(bones, child, way);
    return true;
}

void transformBones(std::span<BoneNode> bones, const Matrix4& matrix) {
    if (bones.empty()) return;
    const Matrix4 turn = turnOfAxes(matrix);
    for (BoneNode& bone : bones) {
        bone.position = transformPointMatrix4(bone.position, matrix);
        turnRotation(bone.eulerRotation, bone.rotation, turn);
        turnRotation(bone.savedEulerRotation, bone.savedRotation, turn);
        for (int key = 0; key < boneKeyCount; ++key)
            turnRotation(bone.eulerKeys[key], bone.rotationKeys[key], turn);
    }
}

void transformBoneSubtree(std::span<BoneNode> bones, int32_t bone, const Matrix4& matrix) {
    for (const int32_t id : listBoneSubtree(bones, bone))
        bones[id].position = transformPointMatrix4(bones[id].position, matrix);
}

void scaleBoneSubtree(std::span<BoneNode> bones, int32_t bone, Vec3 factors) {
    Matrix4 scaling;
    scaleMatrix4(scaling, factors);
    transformBoneSubtree(bones, bone, scaling);
}

float getBoneSubtreeMinX(Bones bones, int32_t bone, float start) {
    return lowestOfSubtree(bones, bone, start, &Vec3::x);
}
float getBoneSubtreeMinY(Bones bones, int32_t bone, float start) {
    return lowestOfSubtree(bones, bone, start, &Vec3::y);
}
float getBoneSubtreeMinZ(Bones bones, int32_t bone, float start) {
    return lowestOfSubtree(bones, bone, start, &Vec3::z);
}

float getBoneSubtreeMaxX(Bones bones, int32_t bone, float start) {
    return highestOfSubtree(bones, bone, start, &Vec3::x);
}
float getBoneSubtreeMaxY(Bones bones, int32_t bone, float start) {
    return highestOfSubtree(bones, bone, start, &Vec3::y);
}
float getBoneSubtreeMaxZ(Bones bones, int32_t bone, float start) {
    return highestOfSubtree(bones, bone, start, &Vec3::z);
}

float getBoneSubtreeMaxAbsX(Bones bones, int32_t bone, float start) {
    return farthestOfSubtree(bones, bone, start, &Vec3::x);
}
float getBoneSubtreeMaxAbsY(Bones bones, int32_t bone, float start) {
    return farthestOfSubtree(bones, bone, start, &Vec3::y);
}
float getBoneSubtreeMaxAbsZ(Bones bones, int32_t bone, float start) {
    return farthestOfSubtree(bones, bone, start, &Vec3::z);
}

} // namespace korvane
