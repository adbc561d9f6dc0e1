#include "editing/tools/bone_picking.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

#include "animation/bone_poses.h"
#include "animation/bone_tree.h"
#include "editing/object_bones.h"
#include "editing/pivot_nodes.h"
#include "editing/pose_commands.h"
#include "editing/undo.h"

namespace korvane {
namespace {

PickRay inLocalSpace(const PickRay& ray, const Object& object) {
    const Matrix4 back = setMatrix4Transposed(composePlacement(object).normals);
    return {transformDirectionMatrix4(ray.start - object.position, back),
            transformDirectionMatrix4(ray.direction, back)};
}

// In a sixtieth of a second.
struct BoneKey {
    int key;
    Vec3 degrees;
    float length = 0;
};
constexpr BoneKey boneKeys[] = {
    {VK_UP, {4, 0, 0}},   {VK_DOWN, {-4, 0, 0}},  {VK_LSHIFT, {0, 4, 0}}, {VK_RSHIFT, {0, -4, 0}},
    {VK_LEFT, {0, 0, 4}}, {VK_RIGHT, {0, 0, -4}}, {VK_PRIOR, {}, 0.05f},  {VK_NEXT, {}, -0.05f},
};

// A tap counts as one sixtieth of a second, whether the fingers and the pictures are quick or slow.
// Whoever holds a key for longer than this means a long way.
constexpr float longestTap = 15;

struct Nudging {
    UndoableCommand step;
    float held = 0;
    std::array<bool, std::size(boneKeys)> tapped{}; // those that are still down
};
std::optional<Nudging> nudging;
bool isNodePressed = false;

void poseByKey(const BoneKey& row, float time) {
    static_cast<void>(nudging->step.run([&] {
        return row.length != 0 ? lengthenPickedBone(row.length * time)
                               : turnPickedBone(row.degrees * time);
    }));
}

} // namespace

int pickSkeletonBone(const SceneObject& figure, const PickRay& ray) {
    const Skeleton& skeleton = *figure.skeleton;
    const BonePalette palette = composeBoneMatrices(skeleton);
    const PickRay local = inLocalSpace(ray, figure);
    for (const int32_t id : listBoneSubtree(skeleton.bones))
        if (isRayHittingBox(local, posedJoint(skeleton, palette, id), boneSize)) return id;
    return -1;
}

int pickBoneNode(const SceneObject& object, const PickRay& ray) {
    const PickRay local = inLocalSpace(ray, object);
    int id = int(object.boneNodes.size()) - 1;
    while (id >= 0 && !isRayHittingBox(local, object.boneNodes[id].position, boneSize)) --id;
    return id;
}

int pickJointUnderCursor() {
    const SceneObject* figure = theScene.lightingShown ? nullptr : currentFigure();
    return figure ? pickSkeletonBone(*figure, rayUnderCursor()) : -1;
}

bool applyBoneLinkAction(const PointerTurn& pointer) {
    if (pointer.left == Gesture::none) isNodePressed = false;
    if (pointer.left != Gesture::press) return isNodePressed;
    const SceneObject* object = editor.animationPlayState ? nullptr : currentObjectWithNodes();
    const int node = object ? pickBoneNode(*object, rayUnderCursor()) : -1;
    isNodePressed = node >= 0 && pickJointUnderCursor() < 0;
    if (node < 0) return false;
    editor.paintRequested = true;
    const Result<void> done = runUndoable("link pivots", [=] { return choosePivotNode(node); });
    if (!done && !done.reason().empty()) showViewMessage(done.reason());
    return isNodePressed;
}

bool isBoneKeyHeld() {
    return isBonePicked() && !editor.animationPlayState &&
           std::ranges::any_of(boneKeys,
                               [](const BoneKey& row) { return editor.keyStates[row.key]; });
}

void tapCurrentBoneByKeys() {
    if (!isBoneKeyHeld()) return nudging.reset();
    if (!nudging) nudging = Nudging{beginUndoableCommand("pose bone")};
    for (size_t i = 0; i < std::size(boneKeys); ++i) {
        const bool isDown = editor.keyStates[boneKeys[i].key];
        if (isDown && !nudging->tapped[i]) poseByKey(boneKeys[i], 1);
        nudging->tapped[i] = isDown;
    }
}

void nudgeCurrentBoneByKeys() {
    tapCurrentBoneByKeys();
    if (!nudging) return;
    // The first picture after a pause took long, and is no reason for a leap.
    const float time = std::min(editor.frameTimeStep, 6.0f);
    nudging->held += time;
    if (nudging->held <= longestTap) return;
    for (const BoneKey& row : boneKeys)
        if (editor.keyStates[row.key]) poseByKey(row, time);
}

} // namespace korvane
