#include "modelling/bank_details.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "../core/closed_shapes.h"
#include "core/weld.h"
#include "modelling/primitives.h"

using namespace korvane;

namespace {

// A pyramid 1 unit high over 15 × 15, which gives ten grid lines a unit of the texture. Its
// underside must not count.
Object bank() {
    Object pyramid =
        meshOf({{-7.5f, 0, -7.5f}, {7.5f, 0, -7.5f}, {7.5f, 0, 7.5f}, {-7.5f, 0, 7.5f}, {0, -1, 0}},
               {{0, 2, 1}, {0, 3, 2}, {0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}});
    pyramid.position = {100, 0, 0};
    return pyramid;
}

} // namespace

TEST(BankDetails, AFlatReliefKeepsAreaAndClosedness) {
    std::mt19937 random(3);
    Object triangles; // apart from one another, with any texture
    for (uint32_t i = 0; i < 300; ++i) {
        triangles.vertices.emplace_back();
        Vertex& vertex = triangles.vertices.back();
        vertex.uv = {float(random() % 25) / 10, float(random() % 1000) / 400};
        vertex.localPosition = {vertex.uv.x, vertex.uv.y + float(i / 3), 1.5f * vertex.uv.x};
        if (i % 3 == 2) triangles.faces.emplace_back().indices = {i - 2, i - 1, i};
    }
    const Object ball = mergeVerticesByPosition(*buildSphereZMesh(3, 8));
    for (const Object* shape : std::initializer_list<const Object*>{&triangles, &ball}) {
        const Measures before = measuresOf(*shape);
        const Object result = *addBankDetailsToObject(*shape, bank(), 500, true);
        const Measures after = measuresOf(result);
        EXPECT_GT(result.faces.size(), 4 * shape->faces.size());
        EXPECT_NEAR(after.area, before.area, 1e-3 * before.area);
        EXPECT_NEAR(after.volume, before.volume, 1e-3 * std::abs(before.volume) + 1e-3);
        EXPECT_EQ(after.openEdges == 0, before.openEdges == 0);
    }
}

TEST(BankDetails, ARaisedSurfaceHasNoCracks) {
    Object ball = mergeVerticesByPosition(*buildSphereZMesh(3, 8));
    ball.text = "LINK:hinge\n";
    for (Face& face : ball.faces) face.texture = 7;
    const double volume = measuresOf(ball).volume;
    for (const int position : {450, 550}) {
        const Object result = *addBankDetailsToObject(ball, bank(), position, true);
        EXPECT_EQ(measuresOf(result).openEdges, 0u);
        EXPECT_EQ(measuresOf(result).volume > volume, position > 500);
        EXPECT_EQ(result.text, ball.text);
        EXPECT_EQ(result.faces.back().texture, 7);
    }
}

// Each side of a box gets one pyramid in its middle, as high as a quarter of the box.
TEST(BankDetails, EachSideGetsTheRelief) {
    const Object box = buildScriptBoxMesh(4, 4, 4);
    const Object result = *addBankDetailsToObject(box, bank(), 550, false);
    Vec3 low, high;
    for (const Vertex& vertex : result.vertices) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], vertex.localPosition[axis]);
            high[axis] = std::max(high[axis], vertex.localPosition[axis]);
        }
    }
    for (int axis = 0; axis < 3; ++axis) {
        EXPECT_NEAR(high[axis], 3, 1e-3f);
        EXPECT_NEAR(low[axis], -3, 1e-3f);
    }
    EXPECT_NEAR(measuresOf(result).volume, 64 + 6 * 16 / 3.0, 2);
}

TEST(BankDetails, RefusesWithAReason) {
    Object grid = *buildGridMesh(4, 4, 31);
    EXPECT_TRUE(addBankDetailsToObject(grid, bank(), 550, true).ok());
    for (Vertex& vertex : grid.vertices) vertex.uv = vertex.uv * 1e6f;
    EXPECT_FALSE(addBankDetailsToObject(grid, bank(), 550, true).ok());
    grid.vertices[0].uv.x = NAN;
    EXPECT_FALSE(addBankDetailsToObject(grid, bank(), 550, true).ok());
    EXPECT_FALSE(addBankDetailsToObject(*buildGridMesh(4, 4, 32), bank(), 550, true).ok());
    const Object untextured = cubeMesh(); // nothing to go by
    EXPECT_EQ(addBankDetailsToObject(untextured, bank(), 550, true)->faces.size(), 12u);
    EXPECT_TRUE(addBankDetailsToObject(untextured, Object(), 550, false).ok());
}
