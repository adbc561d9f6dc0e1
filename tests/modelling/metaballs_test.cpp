#include "modelling/metaballs.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "../core/closed_shapes.h"
#include "core/weld.h"
#include "metaball_field.h"

using namespace korvane;

namespace {

constexpr double pi = 3.14159265358979;

Measures measuresByPosition(const Object& mesh) {
    return measuresOf(weldObjectByDistance(mesh, 1e-7f));
}

} // namespace

TEST(Metaballs, OneBallIsASphere) {
    MetaballSet set;
    set.balls = {{{0.1f, 0.2f, 0.3f}, 1}};
    double lastError = 1;
    for (const float cell : {0.8f, 0.4f, 0.2f, 0.1f}) {
        set.cellSize = cell;
        ASSERT_TRUE(polygonizeMetaballs(set).ok());
        const Measures measures = measuresByPosition(set.output);
        EXPECT_EQ(measures.openEdges, 0u);
        EXPECT_EQ(measures.euler, 2);
        const double error = 1 - measures.volume / (4 * pi / 3 * 2 * std::sqrt(2.0));
        EXPECT_GT(error, 0);
        EXPECT_LT(error, lastError / 2);
        lastError = error;
        for (const Vertex& vertex : set.output.vertices) {
            const Vec3 away = vertex.localPosition + set.output.position - set.balls[0].centre;
            EXPECT_NEAR(lengthVec3(away), std::sqrt(2.0f), 1e-5f);
            EXPECT_NEAR(dotVec3(vertex.normal, normalizeVec3(away)), 1, 1e-5f);
        }
    }
    EXPECT_LT(lastError, 0.01);
}

TEST(Metaballs, SurfacesAreClosedWhereverTheyPass) {
    struct Case {
        const char* what;
        float cell;
        std::vector<Metaball> balls;
        double volume;
    };
    const auto ball = [](double strength) { return 4 * pi / 3 * std::pow(2 * strength, 1.5); };
    for (const Case& c : std::vector<Case>{
             {"through the corners of its cells", 2, {{{0, 0, 0}, 2}}, 32 / 3.0},
             {"a large ball in small cells", 1.5f, {{{0, 0, 0}, 20}}, ball(20)},
             {"far apart", 1, {{{-150, -150, -150}, 8}, {{150, 150, 150}, 8}}, 2 * ball(8)},
             {"thirty in one place", 1, std::vector<Metaball>(30, {{0, 0, 0}, 1}), ball(30)},
             {"carved", 0.5f, {{{0, 0, 0}, 8}, {{3, 0, 0}, 1, true}}, 0.85 * ball(8)},
         }) {
        MetaballSet set;
        set.cellSize = c.cell;
        set.balls = c.balls;
        ASSERT_TRUE(polygonizeMetaballs(set).ok()) << c.what;
        const Measures measures = measuresByPosition(set.output);
        EXPECT_EQ(measures.openEdges, 0u) << c.what;
        EXPECT_NEAR(measures.volume, c.volume, 0.08 * c.volume) << c.what;
    }
}

TEST(Metaballs, TellTheirFieldAnywhere) {
    MetaballSet set;
    set.cellSize = 1;
    set.balls = {{{0, 0, 0}, 2}, {{0, 6, 0}, 9, true}};
    EXPECT_FLOAT_EQ(evaluateMetaballField(set, {0, 2, 0}), 2 / 4.0f - 9 / 16.0f);
    EXPECT_EQ(computeMetaballNormal(set, {0, -1, 0}), (Vec3{0, -1, 0}));
    const Vec3 within{0, -1, 0}, beyond{0, -3, 0}, far{0, -5, 0};
    EXPECT_NEAR(fieldAt(set, findMetaballSurfacePoint(set, within, beyond)), set.isoLevel, 1e-5f);
    EXPECT_EQ(findMetaballSurfacePoint(set, beyond, far), far);
    EXPECT_EQ(findMetaballSurfacePoint(set, within, beyond, 0.1f, 0.2f), beyond); // as it is told
    set.balls.pop_back();
    EXPECT_EQ(*polygonizeMetaballs(set), 22 * 22 * 22); // from -6 to 6 and 5 more on each side
}

// Nothing of a random heap may be missed: every vertex lies on the surface, and inside and outside
// agree with the field.
TEST(Metaballs, HeapsFollowTheirField) {
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(-6, 6), strength(0.3f, 3);
    for (int heap = 0; heap < 8; ++heap) {
        MetaballSet set;
        set.cellSize = 0.6f;
        for (int i = 0; i < 12; ++i)
            set.balls.push_back(
                {{place(random), place(random), place(random)}, strength(random), i % 4 == 3});
        ASSERT_TRUE(polygonizeMetaballs(set).ok());
        const Measures measures = measuresByPosition(set.output);
        EXPECT_EQ(measures.openEdges, 0u);
        double volume = 0;
        for (float x = -20; x < 20; x += 0.4f)
            for (float y = -20; y < 20; y += 0.4f)
                for (float z = -20; z < 20; z += 0.4f)
                    volume += fieldAt(set, {x, y, z}) > set.isoLevel;
        volume *= 0.4 * 0.4 * 0.4;
        EXPECT_NEAR(measures.volume, volume, 0.04 * volume) << heap;
        for (const Vertex& vertex : set.output.vertices)
            EXPECT_NEAR(fieldAt(set, vertex.localPosition + set.output.position), set.isoLevel,
                        1e-3f);
    }
}

TEST(Metaballs, RefusesWhatWouldNeverEndAndKeepsTheOldSurface) {
    MetaballSet set;
    EXPECT_TRUE(polygonizeMetaballs(set).ok());
    EXPECT_EQ(set.output.position, Vec3{});
    set.balls = {{{0, 0, 0}, 4}};
    set.cellSize = 1;
    ASSERT_TRUE(polygonizeMetaballs(set).ok());
    const size_t faces = set.output.faces.size();
    for (const auto& [what, cell, ball] : std::vector<std::tuple<const char*, float, Metaball>>{
             {"a tiny cell", 1e-4f, {{0, 0, 0}, 1}},
             {"no cell", 0, {{0, 0, 0}, 1}},
             {"no number", 1, {{NAN, 0, 0}, 1}},
             {"too far", 1, {{1e9f, 0, 0}, 1}},
             {"too large", 1, {{0, 0, 0}, 1e20f}}}) {
        set.cellSize = cell;
        set.balls = {ball};
        EXPECT_FALSE(polygonizeMetaballs(set).ok()) << what;
        EXPECT_EQ(set.output.faces.size(), faces);
    }
}
