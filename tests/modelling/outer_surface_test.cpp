#include "modelling/outer_surface.h"

#include <random>

#include <gtest/gtest.h>

#include "modelling/primitives.h"

namespace korvane {
namespace {

Object randomTriangles(uint32_t count, float height) {
    Object mesh;
    std::mt19937 random(7);
    std::uniform_real_distribution<float> place(-1, 1);
    for (uint32_t i = 0; i < count; ++i) {
        for (int k = 0; k < 3; ++k)
            mesh.vertices.push_back(
                {.localPosition = {place(random), height * place(random), place(random)}});
        mesh.faces.push_back({.indices = {3 * i, 3 * i + 1, 3 * i + 2}});
    }
    return mesh;
}

// A tiny ball that is bevelled, tesselated and bevelled again is such a mesh: the edit took
// minutes.
TEST(OuterSurface, IsNotLookedForInWhatCrossesItselfEverywhere) {
    const auto outer = outerSurfaceOf(randomTriangles(800, 1));
    ASSERT_TRUE(outer);
    EXPECT_TRUE(outer->faces.empty());
}

TEST(OuterSurface, FacesThatLieInEachOtherAreATangleAndRoundLidsAreNone) {
    EXPECT_TRUE(isTangled(randomTriangles(1000, 0)));
    EXPECT_FALSE(isTangled(*buildCylinderMesh(2, 2, 1000)));
    EXPECT_FALSE(isTangled(*buildGridMesh(8, 8, 100)));
}

} // namespace
} // namespace korvane
