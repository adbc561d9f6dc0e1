#include "core/object.h"

#include <gtest/gtest.h>

#include <type_traits>

using namespace korvane;

static_assert(!std::is_copy_constructible_v<Object> && !std::is_copy_assignable_v<Object>);
static_assert(std::is_nothrow_move_constructible_v<Object>, "or a growing list would not compile");
static_assert(std::is_trivially_copyable_v<Vertex> && std::is_trivially_copyable_v<Face>);

namespace {

Object triangle() {
    Object object;
    object.name = "a name that is too long to be stored inside the string itself";
    object.vertices.resize(3);
    object.vertices[1].localPosition = {1, -2, 0};
    object.vertices[2].localPosition = {0, 5, 3};
    object.faces.push_back({{0, 1, 2}});
    object.morphFrames = {{"stand", std::vector<MorphVertex>(3)}, {"run", {3, MorphVertex{}}}};
    object.text = "INIT:NO SHADOW";
    object.position = {1, 2, 3};
    object.planes[1] = {0, 1, 0, 7};
    object.planeCount = 2;
    object.lightIndices[2] = 8;
    object.attribute = 4;
    object.cellIndex = 12;
    // What a duplicate does not take over, but undo must bring back.
    object.matrixMode = placedByWorldMatrix;
    object.worldMatrix[12] = 9;
    object.castsShadow = 0;
    object.envMapping = 1;
    object.shadowMesh = std::make_unique<Object>();
    object.shadowMesh->shadowMesh = std::make_unique<Object>();
    object.shadowMesh->shadowMesh->name = "inner";
    object.prop.boundingTree = std::make_unique<PropTreeNode>();
    object.prop.mass = 5;
    return object;
}

} // namespace

TEST(Object, MovesLeaveNothingBehind) {
    Object from = triangle();
    Object to = std::move(from);
    EXPECT_EQ(to.vertexCount(), 3u);
    EXPECT_EQ(to.prop.mass, 5);
    EXPECT_EQ(from.name, "");
    EXPECT_EQ(from.vertexCount() + from.faceCount() + from.frameCount() + from.planeCount, 0u);
    EXPECT_EQ(from.castsShadow, 1u);
    EXPECT_EQ(from.prop.boundingTree, nullptr);
    EXPECT_EQ(from.shadowMesh, nullptr);

    Object& same = to;
    to = std::move(same);
    EXPECT_EQ(to.vertexCount(), 3u);
}

TEST(Object, DuplicatesStartAfreshInTheScene) {
    const Object source = triangle();
    const Object copy = duplicateObject(source);
    EXPECT_EQ(copy.name, source.name);
    EXPECT_EQ(copy.text, source.text);
    EXPECT_EQ(copy.vertices[2].localPosition, (Vec3{0, 5, 3}));
    EXPECT_EQ(copy.corner(copy.faces[0], 1).localPosition, (Vec3{1, -2, 0}));
    EXPECT_EQ(copy.morphFrames[1].name, "run");
    EXPECT_EQ(copy.position, source.position);
    EXPECT_EQ(copy.planes, source.planes);
    EXPECT_EQ(copy.lightIndices, source.lightIndices);
    EXPECT_EQ(copy.attribute, 4u);
    EXPECT_EQ(copy.cellIndex, 12);

    EXPECT_EQ(copy.matrixMode, 0u);
    EXPECT_EQ(copy.castsShadow, 1u);
    EXPECT_EQ(copy.envMapping, 0);
    EXPECT_EQ(copy.shadowMesh, nullptr);
    EXPECT_TRUE(duplicateWithTraits(source).traits() == source.traits());
}

TEST(Object, WholeCopiesServeUndo) {
    const Object source = triangle();
    const Object copy = copyWholeObject(source);
    EXPECT_EQ(copy.matrixMode, placedByWorldMatrix);
    EXPECT_EQ(copy.worldMatrix, source.worldMatrix);
    EXPECT_EQ(copy.castsShadow, 0u);
    EXPECT_EQ(copy.envMapping, 1);
    EXPECT_EQ(copy.morphFrames.size(), 2u);
    ASSERT_TRUE(copy.shadowMesh && copy.shadowMesh->shadowMesh);
    EXPECT_NE(copy.shadowMesh, source.shadowMesh);
    EXPECT_EQ(copy.shadowMesh->shadowMesh->name, "inner");
    EXPECT_EQ(copy.prop.boundingTree, nullptr);
}
