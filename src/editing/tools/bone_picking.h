// Bones and pivot nodes of the current world object under the pointer, and the keys that move the
// picked bone.
#pragma once

#include "editing/tools/pick_object.h"
#include "editing/tools/pointer.h"

namespace korvane {

// The side of the box around a joint, whatever the size of the figure.
constexpr float boneSize = 0.3f;

// Their ids, or -1. Of several on the ray the first bone in the tree counts, but the last node.
int pickSkeletonBone(const SceneObject& figure, const PickRay& ray);
int pickBoneNode(const SceneObject& object, const PickRay& ray);

int pickJointUnderCursor(); // of the current figure; the lit view shows none

// A press on a pivot node makes it the current one. True until that button is let go, unless a
// joint is there too, which is to get the click as well.
bool applyBoneLinkAction(const PointerTurn& pointer);

// The second after each key that goes down or up, which may be between two pictures; the third once
// for each picture. What one press does is one step of the history.
bool isBoneKeyHeld();
void tapCurrentBoneByKeys();
void nudgeCurrentBoneByKeys();

} // namespace korvane
