// Walks and reshapes the bones of a skeleton, or the pivot nodes of an object.
#pragma once

#include <span>

#include "animation/skeleton.h"

namespace korvane {

// A bone and all below it: each before its children, and these in their order. Each comes once,
// also where pivot nodes from a file form no tree.
std::vector<int32_t> listBoneSubtree(std::span<const BoneNode> bones, int32_t bone = 0);

// The first that has it as a child, or -1.
int32_t findBoneParent(std::span<const BoneNode> bones, int32_t bone);

// The last child takes its place. False when it is none.
bool removeBoneChild(BoneNode& bone, int32_t child);

// Moves the joints of a bone and all below it.
void translateBoneSubtree(std::span<BoneNode> bones, int32_t bone, Vec3 way);

// Moves all that hangs on the bone away from it. False unless it has exactly one child.
bool lengthenBoneToOnlyChild(std::span<BoneNode> bones, int32_t bone, float amount);

// For bones whose mesh gets the same matrix. Pose and keys turn and mirror with it, so that a knee
// bends the way it did.
void transformBones(std::span<BoneNode> bones, const Matrix4& matrix);

// --- For programs on the engine. The modeller calls none of these. ---

// As translateBoneSubtree. Their pose and their keys stay as they are; see transformBones.
void transformBoneSubtree(std::span<BoneNode> bones, int32_t bone, const Matrix4& matrix);
void scaleBoneSubtree(std::span<BoneNode> bones, int32_t bone, Vec3 factors);

// Each takes the start value as far as the joints of a bone and all below it reach: the smallest or
// largest of these and of it.
float getBoneSubtreeMinX(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMinY(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMinZ(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMaxX(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMaxY(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMaxZ(std::span<const BoneNode> bones, int32_t bone, float start);

// Of the distances from 0.
float getBoneSubtreeMaxAbsX(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMaxAbsY(std::span<const BoneNode> bones, int32_t bone, float start);
float getBoneSubtreeMaxAbsZ(std::span<const BoneNode> bones, int32_t bone, float start);

} // namespace korvane
