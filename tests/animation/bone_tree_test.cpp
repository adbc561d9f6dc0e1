#include "animation/bone_tree.h"

#include <gtest/gtest.h>

#include "animation/bone_poses.h"
#include "core/matrix_builders.h"

namespace korvane {
namespace {

// A root with an arm of two bones.
Skeleton figure() {
    Skeleton skeleton;
    skeleton.bones.resize(3);
    skeleton.bones[0].position = {-50, 60, -70};
    skeleton.bones[0].children = {1};
    skeleton.bones[1].position = {1, -2, 3};
    skeleton.bones[1].children = {2};
    skeleton.bones[2].position = {-4, 5, 6};
    return skeleton;
}

TEST(BoneTree, MeasuresTheJointsOfASubtreeFromAStartValue) {
    const Skeleton skeleton = figure();
    const struct {
        float (*measure)(std::span<const BoneNode>, int32_t, float);
        float expected;
    } cases[] = {
        {getBoneSubtreeMinX, -4},   {getBoneSubtreeMaxX, 1},    {getBoneSubtreeMinY, -2},
        {getBoneSubtreeMaxY, 5},    {getBoneSubtreeMinZ, 0},    {getBoneSubtreeMaxZ, 6},
        {getBoneSubtreeMaxAbsX, 4}, {getBoneSubtreeMaxAbsY, 5}, {getBoneSubtreeMaxAbsZ, 6}};
    for (size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(cases[i].measure(skeleton.bones, 1, 0), cases[i].expected) << i;
    EXPECT_EQ(getBoneSubtreeMaxAbsZ(skeleton.bones, 0, 10), 70);
}

TEST(BoneTree, ASubtreeMovesAndGrowsWithoutTheBoneAbove) {
    Skeleton skeleton = figure();
    translateBoneSubtree(skeleton.bones, 1, {1, 1, 1});
    scaleBoneSubtree(skeleton.bones, 1, {2, 3, 4});
    EXPECT_EQ(skeleton.bones[0].position, (Vec3{-50, 60, -70}));
    EXPECT_EQ(skeleton.bones[1].position, (Vec3{4, -3, 16}));
    EXPECT_EQ(skeleton.bones[2].position, (Vec3{-6, 18, 28}));
}

TEST(BoneTree, ASavedPoseTurnsWithTheFigureAndComesBack) {
    Skeleton skeleton = figure();
    skeleton.bones[1].savedEulerRotation = {0, 0, 30};
    skeleton.bones[1].eulerRotation = {10, 20, 0};
    Matrix4 mirror;
    scaleMatrix4(mirror, {-1, 1, 1});
    transformBones(skeleton.bones, mirror);
    restoreBoneSavedPose(skeleton);
    EXPECT_EQ(skeleton.bones[1].eulerRotation, (Vec3{0, 0, -30}));
    EXPECT_EQ(skeleton.bones[2].rotation, Quaternion());
}

} // namespace
} // namespace korvane
