#include "render/software_rasterizer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "core/vector.h"

using namespace korvane;

namespace {

int written(const SoftRenderTarget& target, int row) {
    int count = 0;
    for (int x = 0; x < target.width; ++x)
        count += target.texels[row * target.width + x].colour != 0;
    return count;
}

std::array<SoftVertex, 3> flat(Vec3 a, Vec3 b, Vec3 c) {
    return {{{a.x, a.y, a.z}, {b.x, b.y, b.z}, {c.x, c.y, c.z}}};
}

TEST(SoftwareRasterizer, CoversTheAreaOfClockwiseTriangles) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(0, 200);
    for (int i = 0; i < 300; ++i) {
        SoftRenderTarget target(200, 200);
        auto corners = flat({place(random), place(random), 1}, {place(random), place(random), 1},
                            {place(random), place(random), 1});
        const auto& [a, b, c] = corners;
        const float area = ((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2;
        const float edges = std::hypot(b.x - a.x, b.y - a.y) + std::hypot(c.x - b.x, c.y - b.y) +
                            std::hypot(a.x - c.x, a.y - c.y);
        rasterizeTriangle(target, corners, 0xffffff);
        int covered = 0;
        for (int row = 0; row < 200; ++row) covered += written(target, row);
        EXPECT_NEAR(covered, area > 0 ? area : 0, edges) << i;
    }
}

TEST(SoftwareRasterizer, CutsTrianglesAtTheTarget) {
    // Each covers the lower left half of a square of 10 texels at the upper left corner.
    for (const auto& corners :
         {flat({0, 0, 1}, {10, 10, 1}, {0, 10, 1}), flat({-20, -20, 1}, {10, 10, 1}, {-20, 10, 1}),
          flat({-1e12f, -1e12f, 1}, {1e12f, 1e12f, 1}, {-1e12f, 1e12f, 1})}) {
        SoftRenderTarget target(10, 10);
        rasterizeTriangle(target, corners, 7);
        for (int row = 0; row < 10; ++row) EXPECT_NEAR(written(target, row), row, 1) << row;
    }
}

TEST(SoftwareRasterizer, KeepsTheDepthThatTheModeAsksFor) {
    struct Case {
        SoftDepthMode mode;
        float depth, expected;
    };
    for (const auto& [mode, depth, expected] :
         {Case{SoftDepthMode::nearer, 4, 4}, Case{SoftDepthMode::nearer, 6, 5},
          Case{SoftDepthMode::farther, 6, 6}, Case{SoftDepthMode::farther, 4, 5},
          Case{SoftDepthMode::always, 6, 6}, Case{SoftDepthMode::always, -1, 5}}) {
        SoftRenderTarget target(8, 8);
        for (SoftTexel& texel : target.texels) texel.depth = 5;
        target.depthMode = mode;
        rasterizeTriangle(target, flat({0, 0, depth}, {16, 0, depth}, {0, 16, depth}), 1);
        EXPECT_NEAR(target.texels[9].depth, expected, 1e-4f);
    }
}

TEST(SoftwareRasterizer, LaysTheBrushOverWhatIsThere) {
    struct Case {
        uint8_t brush;
        uint32_t before, after;
    };
    for (const auto& [brush, before, after] :
         {Case{0, 0x102030, 0x102030}, Case{255, 0x102030, 0xffffff}, Case{128, 0, 0x808080}}) {
        SoftRenderTarget target(8, 8);
        for (SoftTexel& texel : target.texels) texel.colour = before;
        target.brush = {&brush, 1};
        target.brushWidth = target.brushHeight = 1;
        rasterizeTriangleLightmap(target, flat({0, 0, 1}, {16, 0, 1}, {0, 16, 1}));
        EXPECT_EQ(target.texels[9].colour, after);
    }
}

} // namespace
