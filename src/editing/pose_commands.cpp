#include "editing/pose_commands.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "animation/bone_poses.h"
#include "animation/bone_tree.h"
#include "editing/edit_objects.h"
#include "editing/object_bones.h"
#include "editing/undo.h"
#include "editor/copied_skeleton.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr int lastKey = boneKeyCount - 1;

std::vector<std::pair<Vec3, Quaternion>> copiedChain;

template <class Change>
Result<void> changeSkeleton(bool possible, const Change& change) {
    SceneObject* figure = currentFigure();
    if (!figure || !possible) return notDone();
    change(*changeBones(*figure).skeleton);
    return {};
}

template <class Change>
Result<void> changeSkeleton(const Change& change) {
    return changeSkeleton(true, change);
}

void resetTurn(BoneNode& bone) {
    bone.eulerRotation = {};
    bone.rotation = {};
}

std::vector<BoneNode*> pickedChain(Skeleton& skeleton) {
    std::vector<BoneNode*> chain{&skeleton.bones[editor.pickedBoneId]};
    while (!chain.back()->children.empty())
        chain.push_back(&skeleton.bones[chain.back()->children[0]]);
    return chain;
}

int currentKey() { return limitBoneKey(editor.currentBoneKey); }
bool isInnerKey() { return currentKey() > 0 && currentKey() < lastKey; }

template <class Shift>
void shiftKeys(Skeleton& skeleton, const Shift& shift) {
    for (BoneNode& bone : skeleton.bones) {
        shift(bone.eulerKeys.begin() + currentKey(), bone.eulerKeys.end());
        shift(bone.rotationKeys.begin() + currentKey(), bone.rotationKeys.end());
    }
}

bool isPoseStored(const Skeleton& skeleton, int key) {
    return std::ranges::all_of(skeleton.bones, [key](const BoneNode& bone) {
        return bone.eulerRotation == bone.eulerKeys[key] && bone.rotation == bone.rotationKeys[key];
    });
}

float differenceFromKey(const Skeleton& skeleton, int key) {
    float sum = 0;
    for (const BoneNode& bone : skeleton.bones)
        sum += lengthVec3(bone.eulerRotation - bone.eulerKeys[key]) +
               lengthQuaternion(bone.rotation + -1 * bone.rotationKeys[key]);
    return sum;
}

// What a walk over several keys has lost stays to be read.
void tellOfStep(bool poseIsStored) {
    const std::string lost = "The pose was not stored. To keep it: Ctrl+Z, \"Set\".";
    if (!poseIsStored) return showViewMessage(lost);
    if (!isViewMessageShown() || editor.viewMessageText != lost)
        showViewMessage("KEY " + std::to_string(editor.currentBoneKey));
}

void poseBetweenNeighbours(Skeleton& skeleton) {
    interpolateBoneKeys(currentKey() + 1, currentKey() - 1, skeleton, 0.5f);
}

} // namespace

bool isBonePicked() {
    const SceneObject* figure = currentFigure();
    return figure && size_t(editor.pickedBoneId) < figure->skeleton->bones.size();
}

Result<void> turnPickedBone(Vec3 degrees) {
    return changeSkeleton(isBonePicked(), [&](Skeleton& skeleton) {
        skeleton.bones[editor.pickedBoneId].eulerRotation += degrees;
    });
}

Result<void> lengthenPickedBone(float amount) {
    if (!isBonePicked()) return notDone();
    Skeleton& skeleton = *changeBones(*currentFigure()).skeleton;
    if (!lengthenBoneToOnlyChild(skeleton.bones, editor.pickedBoneId, amount)) return notDone();
    return {};
}

Result<void> resetPickedBone() {
    return changeSkeleton(
        isBonePicked(), [](Skeleton& skeleton) { resetTurn(skeleton.bones[editor.pickedBoneId]); });
}

Result<void> resetPose() {
    return changeSkeleton(
        [](Skeleton& skeleton) { std::ranges::for_each(skeleton.bones, resetTurn); });
}

Result<void> copyBoneChain() {
    if (!isBonePicked()) return notDone();
    copiedChain.clear();
    for (const BoneNode* bone : pickedChain(*currentFigure()->skeleton))
        copiedChain.emplace_back(bone->eulerRotation, bone->rotation);
    return {};
}

Result<void> pasteBoneChain() {
    return changeSkeleton(isBonePicked() && !copiedChain.empty(), [](Skeleton& skeleton) {
        const std::vector<BoneNode*> chain = pickedChain(skeleton);
        for (size_t i = 0; i < std::min(chain.size(), copiedChain.size()); ++i) {
            chain[i]->eulerRotation = copiedChain[i].first;
            chain[i]->rotation = copiedChain[i].second;
        }
    });
}

Result<void> backUpSkeleton() {
    const SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    copiedSkeleton = figure->skeleton;
    return {};
}

Result<void> loadCurrentBoneKey() {
    return changeSkeleton([](Skeleton& skeleton) { loadBoneKey(skeleton, currentKey()); });
}

Result<void> storeCurrentBoneKey() {
    return changeSkeleton([](Skeleton& skeleton) {
        storeBoneKey(skeleton, currentKey());
        showViewMessage("The pose is stored in key " + std::to_string(currentKey()) + ".");
    });
}

Result<void> storeAllBoneKeys() {
    return changeSkeleton([](Skeleton& skeleton) {
        for (int key = 0; key <= lastKey; ++key) storeBoneKey(skeleton, key);
        showViewMessage("The pose is stored in all keys.");
    });
}

Result<void> clearAllBoneKeys() {
    return changeSkeleton([](Skeleton& skeleton) {
        for (int key = 0; key <= lastKey; ++key) clearBoneKey(skeleton, key);
    });
}

int shownBoneKey() {
    const SceneObject* figure = currentFigure();
    for (const auto& object : theScene.worldObjects)
        if (!figure && object->skeleton) figure = object.get();
    int shown = 0;
    for (int key = 1; figure && key <= lastKey; ++key)
        if (differenceFromKey(*figure->skeleton, key) < differenceFromKey(*figure->skeleton, shown))
            shown = key;
    return shown;
}

Result<void> stepBoneKey(int step) {
    const int left = currentKey();
    editor.currentBoneKey = limitBoneKey(left + step);
    const SceneObject* figure = currentFigure();
    if (!figure) return notDone();
    noteForUndo([left] { editor.currentBoneKey = left; });
    tellOfStep(isPoseStored(*figure->skeleton, left));
    return loadCurrentBoneKey();
}

Result<void> interpolateNeighbourKeys() {
    return changeSkeleton(isInnerKey(), poseBetweenNeighbours);
}

Result<void> insertBoneKey() {
    return changeSkeleton(isInnerKey(), [](Skeleton& skeleton) {
        shiftKeys(skeleton, [](auto key, auto end) { std::copy_backward(key, end - 1, end); });
        poseBetweenNeighbours(skeleton);
    });
}

Result<void> deleteBoneKey() {
    return changeSkeleton(currentKey() < lastKey, [](Skeleton& skeleton) {
        shiftKeys(skeleton, [](auto key, auto end) { std::copy(key + 1, end, key); });
    });
}

} // namespace korvane
