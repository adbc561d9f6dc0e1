#include "core/ray_tree.h"

#include <cmath>
#include <limits>
#include <random>

#include <gtest/gtest.h>

namespace korvane {
namespace {

std::optional<RayHit> nearestOfAll(const std::vector<TriangleCorners>& triangles, Vec3 p0, Vec3 p1,
                                   RaySides sides, const RayFilter& counts) {
    std::optional<RayHit> best;
    for (uint32_t i = 0; i < triangles.size(); ++i) {
        const auto crossing = segmentCrossesTriangle(triangles[i], p0, p1);
        if (!crossing) continue;
        if (sides != RaySides::both && crossing->fromFront != (sides == RaySides::front)) continue;
        const RayHit hit{*crossing, i};
        if (counts(hit) && (!best || hit.parameter < best->parameter)) best = hit;
    }
    return best;
}

std::vector<RayLanes> lanesOfThisProcessor() {
    std::vector<RayLanes> lanes{RayLanes::four};
    if (hasEightLanes()) lanes.push_back(RayLanes::eight);
    return lanes;
}

// A floor of squares, each there twice, under loose triangles of all sizes.
std::vector<TriangleCorners> clutteredFloor(Vec3 middle, int looseCount, std::mt19937& random) {
    std::uniform_real_distribution<float> any(-1, 1);
    const auto point = [&](float size) {
        return Vec3{any(random), any(random), any(random)} * size;
    };
    std::vector<TriangleCorners> triangles;
    for (int i = 0; i < 2 * 64; ++i) {
        const Vec3 a = middle + Vec3{float(i % 8 - 4), 0, float(i / 8 % 8 - 4)};
        triangles.push_back({a, a + Vec3{1, 0, 0}, a + Vec3{1, 0, 1}});
        triangles.push_back({a, a + Vec3{1, 0, 1}, a + Vec3{0, 0, 1}});
    }
    for (int i = 0; i < looseCount; ++i) {
        const Vec3 a = middle + point(6);
        const float size = i % 100 ? i % 3 ? 0.1f : 0.001f : 3;
        triangles.push_back({a, a + point(size), a + point(size)});
    }
    triangles.push_back({middle, middle, middle});
    triangles.push_back({middle, {std::numeric_limits<float>::quiet_NaN(), 0, 0}, {}});
    return triangles;
}

TEST(RayTree, AnswersAsTheLoopOverAllTriangles) {
    std::mt19937 random(7);
    std::uniform_real_distribution<float> any(-8, 8);
    const RayFilter counts = [](const RayHit& hit) { return hit.triangle % 7 != 0; };
    const struct {
        Vec3 middle;
        int looseCount, rays;
    } scenes[] = {{{}, 200, 3000}, {{1000, -300, 2000}, 200, 3000}, {{}, 9000, 400}};
    for (const auto& [middle, looseCount, rays] : scenes) {
        const auto triangles = clutteredFloor(middle, looseCount, random);
        std::vector<RayTree> trees;
        for (const RayLanes lanes : lanesOfThisProcessor()) trees.emplace_back(triangles, lanes);
        int hits = 0;
        for (int ray = 0; ray < rays; ++ray) {
            // Through a corner or the middle of an edge, every third one straight down.
            const TriangleCorners& aim = triangles[random() % (triangles.size() - 1)];
            const Vec3 target = ray % 2 ? aim[1] : (aim[0] + aim[2]) * 0.5f;
            const Vec3 way = ray % 3 ? Vec3{any(random), any(random), any(random)} : Vec3{0, 8, 0};
            const Vec3 p0 = target - way, p1 = target + way * (ray % 5 ? 1.0f : 1000.0f);
            const auto sides = RaySides(random() % 3);

            const auto expected = nearestOfAll(triangles, p0, p1, sides, counts);
            for (const RayTree& tree : trees) {
                const auto found = tree.nearest(p0, p1, sides, counts);
                ASSERT_EQ(found.has_value(), expected.has_value()) << ray;
                ASSERT_EQ(tree.isBlocked(p0, p1, sides, counts), expected.has_value()) << ray;
                if (found) {
                    ASSERT_EQ(found->triangle, expected->triangle) << ray;
                }
            }
            hits += expected.has_value();
        }
        EXPECT_GT(hits, rays / 3);
    }
}

// What stands at round numbers asks along grid lines what is below it.
TEST(RayTree, NoLineSlipsThroughAnEdgeOrACorner) {
    std::mt19937 random(3);
    std::uniform_real_distribution<float> height(-2, 2);
    constexpr int side = 16;
    std::vector<TriangleCorners> terrain;
    std::vector<Vec3> points;
    for (int i = 0; i < (side + 1) * (side + 1); ++i)
        points.push_back({float(i % (side + 1)), height(random), float(i / (side + 1))});
    for (int i = 0; i < side * side; ++i) {
        const Vec3* a = &points[i / side * (side + 1) + i % side];
        terrain.push_back({a[0], a[1], a[side + 2]});
        terrain.push_back({a[0], a[side + 2], a[side + 1]});
    }

    constexpr int meridians = 24, parallels = 12;
    const auto onBall = [](int meridian, int parallel) {
        const float turn = 6.2831853f * float(meridian % meridians) / meridians;
        const float rise = 3.1415927f * float(parallel) / parallels;
        return Vec3{std::sin(rise) * std::cos(turn), std::cos(rise),
                    std::sin(rise) * std::sin(turn)};
    };
    std::vector<TriangleCorners> ball;
    for (int m = 0; m < meridians; ++m)
        for (int p = 0; p < parallels; ++p) {
            ball.push_back({onBall(m, p), onBall(m + 1, p), onBall(m + 1, p + 1)});
            ball.push_back({onBall(m, p), onBall(m + 1, p + 1), onBall(m, p + 1)});
        }

    const auto countMisses = [](const std::vector<TriangleCorners>& triangles, auto lineThrough) {
        std::vector<RayTree> trees;
        for (const RayLanes lanes : lanesOfThisProcessor()) trees.emplace_back(triangles, lanes);
        int misses = 0;
        for (const TriangleCorners& corners : triangles)
            for (int k = 0; k < 3; ++k)
                for (const float share : {0.0f, 0.25f, 0.5f}) {
                    const Vec3 target = corners[k] + (corners[(k + 1) % 3] - corners[k]) * share;
                    const auto [from, to] = lineThrough(target);
                    for (const RayTree& tree : trees) misses += !tree.isBlocked(from, to);
                    misses += !nearestOfAll(triangles, from, to, RaySides::both,
                                            [](const RayHit&) { return true; });
                }
        return misses;
    };
    for (const float reach : {7.3f, 100.0f, 1e6f})
        EXPECT_EQ(countMisses(terrain,
                              [reach](Vec3 target) {
                                  return std::pair(Vec3{target.x, -reach, target.z},
                                                   Vec3{target.x, reach, target.z});
                              }),
                  0)
            << reach;
    for (const Vec3 inside : {Vec3{}, Vec3{0.3f, -0.2f, 0.1f}})
        EXPECT_EQ(countMisses(ball,
                              [inside](Vec3 target) {
                                  return std::pair(inside, target + (target - inside) * 3);
                              }),
                  0);
}

TEST(RayTree, BearsNothingAndManyEqualTriangles) {
    EXPECT_FALSE(RayTree().nearest({0, -1, 0}, {0, 1, 0}));
    const std::vector<TriangleCorners> same(20000, {{{-1, 0, -1}, {1, 0, -1}, {0, 0, 1}}});
    for (const RayLanes lanes : lanesOfThisProcessor()) {
        EXPECT_FALSE(RayTree({}, lanes).isBlocked({0, -1, 0}, {0, 1, 0}));
        const RayTree pile(same, lanes);
        EXPECT_EQ(pile.nearest({0, -1, 0}, {0, 1, 0}).value().triangle, 0u);
        EXPECT_FALSE(pile.nearest({0, -1, 0}, {0, std::numeric_limits<float>::infinity(), 0}));
    }
}

TEST(Triangle, WeightsHoldInAPlaneThroughTheOriginAndFarFromIt) {
    for (const Vec3 a : {Vec3{}, Vec3{1000, 1000, -1000}}) {
        const TriangleCorners corners{a, a + Vec3{4, 0, 0}, a + Vec3{0, 0, 2}};
        const Vec3 foot = a + Vec3{1, 0, 1};
        const CornerWeights weights = weightsInTriangle(corners, foot + Vec3{0, 3, 0});
        EXPECT_EQ(weights, (CornerWeights{0.25f, 0.25f, 0.5f}));
        EXPECT_EQ(mixCorners(weights, corners), foot);
    }
    EXPECT_EQ(weightsInTriangle({}, {1, 2, 3}), (CornerWeights{1, 0, 0}));
}

} // namespace
} // namespace korvane
