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

// Where two turned grids end in one line, rounding puts a corner on either side of it.
TEST(Draping, CornersOverTheBorderLandToo) {
    std::mt19937 random(1);
    for (int pair = 0; pair < 50; ++pair) {
        const float size = 1 + float(random() % 300) / 10, turn = float(random() % 360);
        Object ground = *buildGridMesh(size, size, 1 + int(random() % 12));
        Object cover = *buildGridMesh(size, size, 1 + int(random() % 20));
        ground.rotation = cover.rotation = {0, turn, 0};
        ground.position = {float(random() % 1000), 4, -7};
        cover.position = ground.position - Vec3{0, 4, 0};
        ASSERT_TRUE(drapeObject(cover, ground, 0));
        for (const Vertex& vertex : cover.vertices)
            ASSERT_NEAR(vertex.localPosition.y, 4, 1e-3) << size << " turned by " << turn;
    }
}
