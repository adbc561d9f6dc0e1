// Outlines become triangles that cover them exactly, whatever their shape.
#include "modelling/triangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

using namespace korvane;

namespace {

using Edges = std::vector<ConstrainedDelaunay::Edge>;
using Outlines = std::vector<std::vector<uint32_t>>;

Edges edgesOf(const Outlines& outlines, bool isReversed = false) {
    Edges edges;
    for (const auto& outline : outlines) {
        for (size_t i = 0; i < outline.size(); ++i) {
            edges.push_back({outline[i], outline[(i + 1) % outline.size()]});
            if (isReversed) std::swap(edges.back()[0], edges.back()[1]);
        }
    }
    return edges;
}

double areaOf(const std::vector<Point3>& points, const std::vector<Triangle>& triangles,
              Point3 normal) {
    double area = 0;
    for (const auto& [a, b, c] : triangles) {
        const double part =
            dotPoint3(crossPoint3(points[c] - points[a], points[b] - points[a]), normal) / 2;
        EXPECT_GT(part, 0) << "a triangle faces the wrong way";
        area += part;
    }
    return area;
}

const std::vector<Point3> square{{0, 0, 3}, {0, 4, 3}, {4, 4, 3}, {4, 0, 3}, {1, 1, 3},
                                 {1, 3, 3}, {3, 3, 3}, {3, 1, 3}, {0, 2, 3}, {2, 4, 3},
                                 {2, 2, 3}, {2, 0, 3}, {3, 2, 3}, {1, 2, 3}};

} // namespace

TEST(Triangulation, FillsOutlinesWithTheFewestTriangles) {
    struct Case {
        const char* what;
        Outlines outlines;
        size_t count;
        double area;
    };
    ConstrainedDelaunay delaunay;
    for (const auto& [what, outlines, count, area] : std::vector<Case>{
             {"a square", {{0, 1, 2, 3}}, 2, 16},
             {"an L", {{0, 8, 10, 9, 2, 3}}, 4, 12},
             {"a hole", {{0, 1, 2, 3}, {7, 6, 5, 4}}, 8, 12},
             {"the hole first", {{7, 6, 5, 4}, {0, 1, 2, 3}}, 8, 12},
             {"a hole that touches the outline", {{0, 8, 1, 2, 3}, {8, 10, 5}}, 6, 15},
             {"a hole that touches a side between its ends", {{0, 1, 2, 3}, {11, 12, 13}}, 6, 14},
             {"two holes that touch so", {{0, 1, 2, 3}, {10, 6, 5}, {11, 12, 13}}, 10, 13},
             {"a corner of a neighbour on a side", {{0, 8, 1, 2, 3}}, 3, 16},
             {"nothing", {}, 0, 0}}) {
        for (const Point3 normal : {Point3{0, 0, 1}, Point3{0, 0, -1}}) {
            std::vector<Triangle> triangles;
            EXPECT_TRUE(triangulatePolygons(delaunay, square, edgesOf(outlines, normal.z < 0),
                                            toVec3(normal), triangles))
                << what;
            EXPECT_EQ(triangles.size(), count) << what;
            EXPECT_DOUBLE_EQ(areaOf(square, triangles, normal), area) << what;
        }
    }
}

TEST(Triangulation, OneOutlineNeedsNoPointsOnItsStraightRuns) {
    std::vector<Vec3> places;
    for (const Point3 point : square) places.push_back(toVec3(point));
    for (const auto& [what, outline, count] : std::vector<std::tuple<const char*, Outline, size_t>>{
             {"a square with a point on a side", {0, 8, 1, 2, 3}, 2},
             {"an L", {0, 8, 10, 9, 2, 3}, 4},
             {"a line", {0, 8, 1}, 0},
             {"a bow", {0, 2, 3, 1}, 0}})
        EXPECT_EQ(triangulateOutline(places, outline, {0, 0, 1}).size(), count) << what;
}

TEST(Triangulation, RefusesOutlinesThatNoFacesCouldHave) {
    ConstrainedDelaunay delaunay;
    forgetFailedTriangulations();
    for (const auto& [what, outlines] : std::vector<std::pair<const char*, Outlines>>{
             {"a bow", {{0, 2, 3, 1}}},
             {"the other way round", {{3, 2, 1, 0}}},
             {"a square on a square", {{0, 1, 2, 3}, {4, 5, 6, 7}}}}) {
        std::vector<Triangle> triangles;
        EXPECT_FALSE(triangulatePolygons(delaunay, square, edgesOf(outlines), {0, 0, 1}, triangles))
            << what;
        EXPECT_TRUE(triangles.empty()) << what;
    }
    const auto failed = failedTriangulationOutlines();
    ASSERT_EQ(failed.size(), 4u); // the last case has two
    ASSERT_EQ(failed[0].size(), 4u);
    for (const uint32_t corner : {0, 1, 2, 3})
        EXPECT_TRUE(std::ranges::any_of(failed[0], [corner](Point3 p) {
            return lengthPoint3(p - square[corner]) == 0;
        })) << corner;
}

// Rooms cut out of a grid: many points in one row, openings that touch at corners.
TEST(Triangulation, FillsFloorPlans) {
    std::mt19937 random(5);
    ConstrainedDelaunay delaunay;
    for (int plan = 0; plan < 1000; ++plan) {
        const uint32_t side = 3 + random() % 10, row = side + 1;
        std::vector<Point3> points;
        for (uint32_t i = 0; i < row * row; ++i)
            points.push_back({double(i % row), 2, double(i / row)});
        // The edges around the solid cells.
        std::vector<bool> isSolid(row * row);
        double area = 0;
        for (uint32_t z = 0; z < side; ++z)
            for (uint32_t x = 0; x < side; ++x)
                if (random() % 3) isSolid[z * row + x] = true, ++area;
        Edges edges;
        const auto cell = [&](int x, int z) {
            return x >= 0 && z >= 0 && x < int(side) && z < int(side) && isSolid[z * row + x];
        };
        for (int z = 0; z < int(side); ++z) {
            for (int x = 0; x < int(side); ++x) {
                if (!cell(x, z)) continue;
                const uint32_t a = z * row + x, b = a + 1, c = b + row, d = a + row;
                if (!cell(x, z - 1)) edges.push_back({a, b});
                if (!cell(x + 1, z)) edges.push_back({b, c});
                if (!cell(x, z + 1)) edges.push_back({c, d});
                if (!cell(x - 1, z)) edges.push_back({d, a});
            }
        }
        std::vector<Triangle> triangles;
        ASSERT_TRUE(triangulatePolygons(delaunay, points, edges, {0, 1, 0}, triangles))
            << "plan " << plan;
        ASSERT_DOUBLE_EQ(areaOf(points, triangles, {0, 1, 0}), area) << "plan " << plan;
    }
}
