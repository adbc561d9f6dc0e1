// Outlines become triangles that cover them exactly, whatever their shape.
#include "modelling/triangulation.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

using namespace korvane;

namespace {

double areaOf(const std::vector<Vec3>& points, const Triangulation& result, Vec3 normal) {
    double area = 0;
    for (const auto& [a, b, c] : result.triangles) {
        const float part =
            dotVec3(crossVec3(points[c] - points[a], points[b] - points[a]), normal) / 2;
        EXPECT_GT(part, 0) << "a triangle faces the wrong way";
        area += part;
    }
    return area;
}

} // namespace

TEST(Triangulation, FillsOutlinesWithTheFewestTriangles) {
    const std::vector<Vec3> points{{0, 0, 3}, {0, 4, 3}, {4, 4, 3}, {4, 0, 3}, {1, 1, 3}, {1, 3, 3},
                                   {3, 3, 3}, {3, 1, 3}, {0, 2, 3}, {2, 4, 3}, {2, 2, 3}};
    struct Case {
        const char* what;
        std::vector<Outline> outlines;
        size_t triangles;
        double area;
    };
    for (const auto& [what, outlines, triangles, area] :
         std::vector<Case>{{"a square", {{0, 1, 2, 3}}, 2, 16},
                           {"the other way round", {{3, 2, 1, 0}}, 2, 16},
                           {"an L", {{0, 8, 10, 9, 2, 3}}, 4, 12},
                           {"a hole", {{0, 1, 2, 3}, {4, 5, 6, 7}}, 8, 12},
                           {"the hole first", {{7, 6, 5, 4}, {0, 1, 2, 3}}, 8, 12},
                           {"a hole that touches the outline", {{0, 1, 2, 3}, {8, 5, 10}}, 6, 15},
                           {"at a point of both", {{0, 8, 1, 2, 3}, {8, 5, 10}}, 6, 15},
                           {"a needless point", {{0, 8, 1, 2, 3}}, 2, 16},
                           {"two points are no outline", {{0, 1}}, 0, 0}}) {
        for (const Vec3 normal : {Vec3{0, 0, 1}, Vec3{0, 0, -1}}) {
            const Triangulation result = triangulatePolygons(points, outlines, normal);
            EXPECT_FALSE(result.triangulationFailed) << what;
            EXPECT_EQ(result.triangles.size(), triangles) << what;
            EXPECT_FLOAT_EQ(areaOf(points, result, normal), area) << what;
        }
    }
    const std::vector<Outline> withMiddle{{0, 8, 1, 2, 3}};
    EXPECT_EQ(
        triangulatePolygons(points, withMiddle, {0, 0, 1}, StraightPoints::keep).triangles.size(),
        3u)
        << "a neighbour may have a corner there";
}

TEST(Triangulation, RefusesOutlinesThatCross) {
    const std::vector<Vec3> points{{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}};
    const std::vector<Outline> bow{{0, 1, 2, 3}};
    const Triangulation result = triangulatePolygons(points, bow, {0, 0, 1});
    EXPECT_TRUE(result.triangulationFailed);
    EXPECT_TRUE(result.triangles.empty());
    std::remove("triangularisation.txt");
}

// Rooms cut out of a grid: many points in one row, openings that touch at corners.
TEST(Triangulation, FillsFloorPlans) {
    std::mt19937 random(5);
    for (int plan = 0; plan < 1000; ++plan) {
        const uint32_t side = 3 + random() % 10, row = side + 1;
        std::vector<Vec3> points;
        for (uint32_t i = 0; i < row * row; ++i)
            points.push_back({float(i % row), 2, float(i / row)});
        // The edges around the solid cells, chained to outlines.
        std::vector<bool> isSolid(row * row);
        double area = 0;
        for (uint32_t z = 0; z < side; ++z)
            for (uint32_t x = 0; x < side; ++x)
                if (random() % 3) isSolid[z * row + x] = true, ++area;
        std::multimap<uint32_t, uint32_t> next;
        const auto cell = [&](int x, int z) {
            return x >= 0 && z >= 0 && x < int(side) && z < int(side) && isSolid[z * row + x];
        };
        for (int z = 0; z < int(side); ++z) {
            for (int x = 0; x < int(side); ++x) {
                if (!cell(x, z)) continue;
                const uint32_t a = z * row + x, b = a + 1, c = b + row, d = a + row;
                if (!cell(x, z - 1)) next.insert({a, b});
                if (!cell(x + 1, z)) next.insert({b, c});
                if (!cell(x, z + 1)) next.insert({c, d});
                if (!cell(x - 1, z)) next.insert({d, a});
            }
        }
        std::vector<Outline> outlines;
        while (!next.empty()) {
            outlines.emplace_back();
            for (auto edge = next.begin(); edge != next.end();) {
                outlines.back().push_back(edge->first);
                const uint32_t to = edge->second;
                next.erase(edge);
                edge = next.find(to);
            }
        }
        const Triangulation result = triangulatePolygons(points, outlines, {0, 1, 0});
        ASSERT_FALSE(result.triangulationFailed) << "plan " << plan;
        ASSERT_FLOAT_EQ(areaOf(points, result, {0, 1, 0}), area) << "plan " << plan;
    }
}
