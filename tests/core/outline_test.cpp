#include "core/outline.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <random>

#include "core/precision.h"

using namespace korvane;

namespace {

// Needles, straight runs and repeated points on a small lattice.
struct RandomOutline {
    explicit RandomOutline(uint32_t seed) {
        std::mt19937 random(seed);
        for (int i = 0; i < 40; ++i)
            positions.push_back({float(random() % 4), float(random() % 3) * 300, 0});
        for (uint32_t i = 0; i < seed % 30; ++i) outline.push_back(random() % 40);
    }

    std::vector<Vec3> positions;
    Outline outline;
};

enum class Removes { repeated, tips, straightRunsToo };

// Removes one point at a time, as the rule is told.
Outline cleanPlainly(Outline outline, const std::vector<Vec3>& positions, Removes rule) {
    for (size_t i = 0; i < outline.size();) {
        const size_t n = outline.size();
        const Vec3 q = positions[outline[i]];
        const Vec3 u = positions[outline[(i + n - 1) % n]] - q,
                   w = positions[outline[(i + 1) % n]] - q;
        const double lu = std::hypot(double(u.x), u.y), lw = std::hypot(double(w.x), w.y);
        const double cosine = (double(u.x) * w.x + double(u.y) * w.y) / (lu * lw);
        const double limit = 1 - precision.weldEpsilon / (lu + lw);
        bool goes = lw < precision.distanceEpsilon;
        if (!goes && lu > 0 && rule != Removes::repeated)
            goes = (rule == Removes::tips ? cosine : std::abs(cosine)) > limit;
        if (goes)
            outline.erase(outline.begin() + i);
        else
            ++i;
    }
    return outline;
}

} // namespace

TEST(Outline, OpenEdgesFormClosedWalks) {
    // Two squares that touch at vertex 2, their edges mixed.
    const std::vector<EdgeEntry> edges{{0, 1}, {2, 4}, {1, 2}, {2, 3},
                                       {3, 0}, {4, 5}, {6, 2}, {5, 6}};
    EXPECT_EQ(traceOutlines(edges), (std::vector<Outline>{{0, 1, 2, 4, 5, 6, 2, 3}}));
    const std::vector<EdgeEntry> apart{{0, 1}, {7, 8}, {1, 2}, {8, 9}, {2, 0}, {9, 7}};
    EXPECT_EQ(traceOutlines(apart), (std::vector<Outline>{{0, 1, 2}, {7, 8, 9}}));
}

// They come from outlines that could not be filled, which are noted for the user.
TEST(Outline, EdgesThatLeadNowhereAreLeftOut) {
    const std::vector<EdgeEntry> withLooseEnds{{0, 1}, {7, 8}, {1, 2}, {8, 9}, {2, 0}, {3, 0}};
    EXPECT_EQ(traceOutlines(withLooseEnds), (std::vector<Outline>{{0, 1, 2}}));
}

TEST(Outline, AHoleIsReachedOverABridge) {
    Outline outline{0, 1, 2, 3};
    spliceHoleIntoOutline(outline, 1, {10, 11, 12}, 2);
    EXPECT_EQ(outline, (Outline{0, 1, 12, 10, 11, 12, 1, 2, 3}));
}

TEST(Outline, StraightRunsAreFoundAtAnySize) {
    for (const float size : {1.0f, 500.0f, 20000.0f}) {
        // A square with a point inside each side, and a needle at its last corner.
        std::vector<Vec3> positions{{0, 0, 0}, {0.3f, 0, 0}, {1, 0, 0}, {1, 0.7f, 0}, {1, 1, 0},
                                    {0, 1, 0}, {-2, 1, 0},   {0, 1, 0}, {0, 0.1f, 0}};
        for (Vec3& position : positions) position *= size;
        Outline collinear{0, 1, 2, 3, 4, 5, 6, 7, 8}, spikes = collinear;
        cleanOutlineCollinear(collinear, positions);
        EXPECT_EQ(collinear, (Outline{0, 2, 4, 7})) << size;
        cleanOutlineSpikes(spikes, positions); // the needle's foot was passed before its tip went
        EXPECT_EQ(spikes, (Outline{0, 1, 2, 3, 4, 5, 7, 8})) << size;
    }
}

TEST(Outline, CleansAsPointByPointRemovalDoes) {
    for (uint32_t seed = 0; seed < 300; ++seed) {
        const RandomOutline source(seed);
        Outline outline = source.outline;
        cleanOutlineCollinear(outline, source.positions);
        EXPECT_EQ(outline,
                  cleanPlainly(source.outline, source.positions, Removes::straightRunsToo));
        outline = source.outline;
        cleanOutlineSpikes(outline, source.positions);
        EXPECT_EQ(outline,
                  cleanPlainly(cleanPlainly(source.outline, source.positions, Removes::repeated),
                               source.positions, Removes::tips));
    }
}
