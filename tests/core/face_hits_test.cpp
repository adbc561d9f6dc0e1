#include "core/face_hits.h"

#include <gtest/gtest.h>

#include <random>

#include "core/precision.h"

using namespace korvane;

namespace {

// Each three points are a face.
Object facesOf(const std::vector<Vec3>& corners) {
    Object object;
    for (const Vec3 corner : corners) {
        object.vertices.emplace_back();
        object.vertices.back().worldPosition = corner;
    }
    for (uint32_t i = 0; i < corners.size(); i += 3) {
        object.faces.emplace_back();
        object.faces.back().indices = {i, i + 1, i + 2};
        object.faces.back().worldNormal = {0, 0, float(i + 1)};
    }
    return object;
}

double volume(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    const double x[3] = {double(b.x) - a.x, double(b.y) - a.y, double(b.z) - a.z};
    const double y[3] = {double(c.x) - a.x, double(c.y) - a.y, double(c.z) - a.z};
    const double z[3] = {double(d.x) - a.x, double(d.y) - a.y, double(d.z) - a.z};
    return x[0] * (y[1] * z[2] - y[2] * z[1]) + x[1] * (y[2] * z[0] - y[0] * z[2]) +
           x[2] * (y[0] * z[1] - y[1] * z[0]);
}

} // namespace

TEST(FaceHits, EdgesBelongToTheFaceAndEndsDoNotCross) {
    const Object object = facesOf({{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}});
    struct Case {
        const char* what;
        Vec3 from, to;
        bool hits, hitsTolerant;
    };
    for (const Case& c : std::vector<Case>{
             {"through the middle", {0, 0, 1}, {0, 0, -1}, true, true},
             {"from below", {0, 0, -1}, {0, 0, 1}, true, true},
             {"through an edge", {-1, 1, 1}, {-1, 1, -1}, true, true},
             {"through a corner", {-1, -1, 1}, {-1, -1, -1}, true, true},
             {"just outside an edge", {-1.0002f, 1, 1}, {-1.0002f, 1, -1}, false, true},
             {"well outside an edge", {-1.001f, 1, 1}, {-1.001f, 1, -1}, false, false},
             {"ending in the plane", {0, 0, 1}, {0, 0, 0}, false, false},
             {"in the plane", {-5, 0, 0}, {5, 0, 0}, false, false}}) {
        EXPECT_EQ(segmentCrossesFace(object, 0, c.from, c.to).has_value(), c.hits) << c.what;
        EXPECT_EQ(segmentCrossesFaceTolerant(object, 0, c.from, c.to).has_value(), c.hitsTolerant)
            << c.what;
    }

    const auto hit = segmentCrossesFace(object, 0, {0, 0, 3}, {0, 1, -1});
    ASSERT_TRUE(hit);
    EXPECT_EQ(hit->parameter, 0.75f);
    EXPECT_EQ(hit->point, (Vec3{0, 0.75f, 0}));
    EXPECT_EQ(hit->normal, (Vec3{0, 0, 1}));
}

TEST(FaceHits, TheLowestFaceBeyondThePointAnswers) {
    std::vector<Vec3> corners;
    for (const float z : {5.0f, 1.0f, 3.0f})
        for (const Vec3 corner : {Vec3{-1, -1, z}, Vec3{-1, 3, z}, Vec3{3, -1, z}})
            corners.push_back(corner);
    const Object object = facesOf(corners);
    const Vec3 from{}, to{0, 0, 10};
    EXPECT_EQ(findFirstFaceHit(object, from, to, from)->face, 0u);
    EXPECT_EQ(findFirstFaceHit(object, to, from, {0, 0, 4})->face, 1u);
    EXPECT_FALSE(findFirstFaceHit(object, from, to, {0, 0, 5}));
    EXPECT_FALSE(findFirstFaceHit(object, from, {0, 0, 0.5f}, from));
    const Vec3 outside{-1.0002f, 1, 0}, above{-1.0002f, 1, 10};
    EXPECT_FALSE(findFirstFaceHit(object, outside, above, outside));
    EXPECT_EQ(findFirstFaceHitTolerant(object, outside, above, outside)->face, 0u);
}

// A thing beside a slope would be taken for one that stands on it.
TEST(FaceHits, ALineAlongThePlaneHitsNothingFarAway) {
    std::mt19937 random(1);
    const auto onSlope = [&](float unit) {
        const float x = unit * float(int(random() % 2001) - 1000) / 100;
        const float y = unit * float(int(random() % 2001) - 1000) / 100;
        return Vec3{x, y, x * 0.5f + y * 0.25f};
    };
    for (int i = 0; i < 100000; ++i) {
        const Object object = facesOf({onSlope(1), onSlope(1), onSlope(1)});
        const Vec3 from = onSlope(100), step = onSlope(i % 2 ? 100 : 0.001f);
        const auto hit = segmentCrossesFace(object, 0, from, from + step);
        if (hit) {
            ASSERT_LT(lengthVec3(hit->point), 20) << i;
        }
    }
}

// The segment crosses a triangle exactly when it passes all three edges on the same side, with
// either winding and whatever normal is stored.
TEST(FaceHits, AgreeWithTheSidesOfTheEdges) {
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-10, 10);
    const auto point = [&] { return Vec3{place(random), place(random), place(random)}; };
    int hits = 0;
    for (int i = 0; i < 20000; ++i) {
        const Vec3 a = point(), b = point(), c = point(), p = point(), q = point();
        const bool separated = volume(a, b, c, p) * volume(a, b, c, q) < 0;
        const double ab = volume(p, q, a, b), bc = volume(p, q, b, c), ca = volume(p, q, c, a);
        const bool inside = (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
        const bool hit = segmentCrossesFace(facesOf({a, b, c}), 0, p, q).has_value();
        ASSERT_EQ(hit, separated && inside) << i;
        hits += hit;
    }
    EXPECT_GT(hits, 500);
}
