// The pose of a skeleton, its keys, and the matrices that either gives. Key numbers are limited to
// the keys there are.
//
//     poseVertices(figure, composeBoneMatrices(*figure.skeleton, 3, 4, 0.25f), copy);
#pragma once

#include <vector>

#include "animation/skeleton.h"

namespace korvane {

// For each bone, from the mesh at rest to the posed one; both are in the object's local space.
using BonePalette = std::vector<Matrix4>;

// Of the present pose.
BonePalette composeBoneMatrices(const Skeleton& skeleton);

// Of a pose between two keys; t = 0 gives `key1`.
BonePalette composeBoneMatrices(const Skeleton& skeleton, int key1, int key2, float t);

// Where the joint of a bone is in that pose.
inline Vec3 posedJoint(const Skeleton& skeleton, const BonePalette& palette, int32_t bone) {
    return transformPointMatrix4(skeleton.bones[bone].position, palette[bone]);
}

int limitBoneKey(int key);

void clearBoneKey(Skeleton& skeleton, int key);
void storeBoneKey(Skeleton& skeleton, int key);
void loadBoneKey(Skeleton& skeleton, int key);

// Sets the pose. The later key comes first: t = 0 gives `keyB`.
void interpolateBoneKeys(int keyA, int keyB, Skeleton& skeleton, float t);

// The pose becomes the shape of the skeleton: the joints stay where they are, without rotations.
void bakeBonePaletteIntoRestPose(Skeleton& skeleton);

// --- For programs on the engine. The modeller calls none of these. ---

// Each bone takes its saved pose. A new one has that of rest.
void restoreBoneSavedPose(Skeleton& skeleton);

} // namespace korvane
