// The pose of the current world object's skeleton, and its keys. They work on the bone
// `editor.pickedBoneId` and the key `editor.currentBoneKey`.
#pragma once

#include "core/vector.h"
#include "platform/result.h"

namespace korvane {

bool isBonePicked();

Result<void> turnPickedBone(Vec3 degrees);
Result<void> lengthenPickedBone(float amount);
Result<void> resetPickedBone();
Result<void> resetPose();

// The turns of the picked bone, its first child, the first child of that, and so on.
Result<void> copyBoneChain();
Result<void> pasteBoneChain();

// For "Restore", on this skeleton or on another.
Result<void> backUpSkeleton();

Result<void> loadCurrentBoneKey();
Result<void> storeCurrentBoneKey();
Result<void> storeAllBoneKeys();
Result<void> clearAllBoneKeys();

// The key whose pose the current figure shows, or else the first figure: the most similar one, as
// the last change may not be stored.
int shownBoneKey();

// Goes to the key that many places on, and loads it if there is a skeleton.
Result<void> stepBoneKey(int step);

// The pose half way between the keys before and after. The second first moves the current key and
// all later ones up by one.
Result<void> interpolateNeighbourKeys();
Result<void> insertBoneKey();
Result<void> deleteBoneKey();

} // namespace korvane
