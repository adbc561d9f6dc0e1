#include "core/point_grid.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

using namespace korvane;

namespace {

constexpr float infinity = std::numeric_limits<float>::infinity();

// Points that repeat, that lie a fraction of the distance apart, and that are far out.
std::vector<Vec3> randomPoints(size_t count, float distance, std::mt19937& random) {
    std::vector<Vec3> points;
    std::uniform_real_distribution<float> place(-1, 1);
    while (points.size() < count) {
        const Vec3 centre = points.empty() || random() % 4 == 0
                                ? Vec3{place(random), place(random), place(random)} * 20
                                : points[random() % points.size()];
        const Vec3 step{place(random), place(random), place(random)};
        points.push_back(random() % 3 == 0 ? centre : centre + step * distance);
    }
    for (const float odd : {NAN, infinity, 3e38f, -3e38f, 1e12f})
        points[random() % count] = {odd, points[0].y, 0};
    return points;
}

} // namespace

TEST(PointGrid, AnswersAsThePlainSearchDoes) {
    std::mt19937 random(7);
    for (const float distance : {1e-7f, 1e-5f, 1e-3f, 0.3f, 5.0f, 1e30f, infinity, 0.0f, -1.0f}) {
        const auto points = randomPoints(300, std::min(distance, 10.0f), random);
        const PointGrid grid(points, distance);
        const auto accept = [](uint32_t i) { return i % 3 != 0; };
        std::vector<uint32_t> all;
        for (uint32_t i = 0; i < points.size(); ++i) {
            int32_t lowest = -1, highest = -1;
            std::vector<uint32_t> near;
            for (uint32_t j = 0; j < points.size(); ++j) {
                if (!isCloser(points[i], points[j], distance)) continue;
                near.push_back(j);
                if (j >= i || !accept(j)) continue;
                if (lowest < 0) lowest = int32_t(j);
                highest = int32_t(j);
            }
            EXPECT_EQ(grid.lowest(points[i], i, accept), lowest) << distance << ", point " << i;
            EXPECT_EQ(grid.highest(points[i], i, accept), highest) << distance << ", point " << i;
            grid.all(points[i], all);
            EXPECT_EQ(all, near) << distance << ", point " << i;
        }
    }
}
