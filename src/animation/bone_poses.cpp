#include "animation/bone_poses.h"

#include <algorithm>

namespace korvane {
namespace {

struct BoneTurn {
    Vec3 euler;
    Quaternion rotation;
};

BoneTurn blendKeys(const BoneNode& bone, int key1, int key2, float t) {
    const int from = limitBoneKey(key1), to = limitBoneKey(key2);
    return {bone.eulerKeys[from] + (bone.eulerKeys[to] - bone.eulerKeys[from]) * t,
            slerpQuaternion(bone.rotationKeys[from], bone.rotationKeys[to], t)};
}

template <class TurnOf>
void composeSubtree(const Skeleton& skeleton, int32_t id, const Matrix4& parent,
                    const TurnOf& turnOf, BonePalette& palette) {
    const BoneNode& bone = skeleton.bones[id];
    const BoneTurn turn = turnOf(bone);
    Matrix4 own;
    translateMatrix4(own, -bone.position);
    rotateMatrix4EulerDegrees(own, turn.euler);
    rotateMatrix4ByQuaternion(own, turn.rotation);
    translateMatrix4(own, bone.position);
    palette[id] = own * parent;
    for (const int32_t child : bone.children)
        composeSubtree(skeleton, child, palette[id], turnOf, palette);
}

template <class TurnOf>
BonePalette compose(const Skeleton& skeleton, const TurnOf& turnOf) {
    BonePalette palette(skeleton.bones.size());
    composeSubtree(skeleton, 0, {}, turnOf, palette);
    return palette;
}

} // namespace

BonePalette composeBoneMatrices(const Skeleton& skeleton) {
    return compose(skeleton, [](const BoneNode& bone) {
        return BoneTurn{bone.eulerRotation, bone.rotation};
    });
}

BonePalette composeBoneMatrices(const Skeleton& skeleton, int key1, int key2, float t) {
    return compose(skeleton, [=](const BoneNode& bone) { return blendKeys(bone, key1, key2, t); });
}

int limitBoneKey(int key) { return std::clamp(key, 0, boneKeyCount - 1); }

void clearBoneKey(Skeleton& skeleton, int key) {
    for (BoneNode& bone : skeleton.bones) {
        bone.eulerKeys[limitBoneKey(key)] = {};
        bone.rotationKeys[limitBoneKey(key)] = {};
    }
}

void storeBoneKey(Skeleton& skeleton, int key) {
    for (BoneNode& bone : skeleton.bones) {
        bone.eulerKeys[limitBoneKey(key)] = bone.eulerRotation;
        bone.rotationKeys[limitBoneKey(key)] = bone.rotation;
    }
}

void loadBoneKey(Skeleton& skeleton, int key) {
    for (BoneNode& bone : skeleton.bones) {
        bone.eulerRotation = bone.eulerKeys[limitBoneKey(key)];
        bone.rotation = bone.rotationKeys[limitBoneKey(key)];
    }
}

void interpolateBoneKeys(int keyA, int keyB, Skeleton& skeleton, float t) {
    for (BoneNode& bone : skeleton.bones) {
        const BoneTurn turn = blendKeys(bone, keyB, keyA, t);
        bone.eulerRotation = turn.euler;
        bone.rotation = turn.rotation;
    }
}

void bakeBonePaletteIntoRestPose(Skeleton& skeleton) {
    const BonePalette palette = composeBoneMatrices(skeleton);
    for (size_t id = 0; id < palette.size(); ++id) {
        BoneNode& bone = skeleton.bones[id];
        bone.position = transformPointMatrix4(bone.position, palette[id]);
        bone.eulerRotation = {};
        bone.rotation = {};
    }
}

void restoreBoneSavedPose(Skeleton& skeleton) {
    for (BoneNode& bone : skeleton.bones) {
        bone.eulerRotation = bone.savedEulerRotation;
        bone.rotation = bone.savedRotation;
    }
}

} // namespace korvane
