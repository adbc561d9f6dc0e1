// Give the current world object a skeleton, bind its mesh to it, and take it away.
#pragma once

#include "platform/result.h"

namespace korvane {

struct SceneObject;

// Not done when it has one already.
Result<void> createSkeletonForSelectedObject();
Result<void> createQuadrupedSkeletonForSelectedObject();

// "Tree weights".
Result<void> bindSkinToSkeleton();

// From the morph frames, in place of the bones that it had.
Result<void> convertCurrentMorphToBones();

// An object that was converted so and has lost its bones gets a biped. Others stay as they are.
void giveSkinnedObjectASkeleton(SceneObject& object);

// The vertices keep their weights.
Result<void> deleteSkeleton();

} // namespace korvane
