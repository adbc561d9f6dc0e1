#include "modelling/draping.h"

#include <random>

#include <gtest/gtest.h>

#include "modelling/primitives.h"

using namespace korvane;

// Its corners stand above corners and edges of the ground, where a ray could slip through.
TEST(Draping, AGridLiesOnTheCornersOfATerrain) {
    std::mt19937 random(1);
    Object ground = *buildGridMesh(30, 30, 30);
    for (Vertex& vertex : ground.vertices) vertex.localPosition.y = float(random() % 4000) / 1000;
    for (const float place : {0.0f, 1000.0f}) {
        Object cover = *buildGridMesh(30, 30, 30);
        ground.position = cover.position = {place, 0, -place};
        ASSERT_TRUE(drapeObject(cover, ground, 0));
        for (size_t i = 0; i < cover.vertices.size(); ++i)
            EXPECT_NEAR(cover.vertices[i].localPosition.y, ground.vertices[i].localPosition.y, 1e-3)
                << place << ", " << i;
    }
}
