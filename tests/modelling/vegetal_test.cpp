#include "modelling/vegetal.h"

#include <gtest/gtest.h>

using namespace korvane;

namespace {

struct Size {
    size_t vertices = 0, faces = 0;

    friend bool operator==(const Size&, const Size&) = default;
};

Size sizeOf(const VegetalGeometry& geometry) {
    Size size;
    for (const Object& level : geometry.levels) {
        size.vertices += level.vertices.size();
        size.faces += level.faces.size();
    }
    return size;
}

Vegetal grown(const VegetalParams& params, bool isSwaying = false) {
    Vegetal vegetal;
    vegetal.params = params;
    const auto built = buildVegetal(vegetal, isSwaying);
    EXPECT_TRUE(built.ok()) << built.reason();
    return vegetal;
}

} // namespace

// The plant that the dialog offers first must look the same for everybody.
TEST(Vegetal, TheFirstPlantGrowsAsEver) {
    const Vegetal plant = grown({});
    EXPECT_EQ(sizeOf(*plant.full), (Size{780, 492}));
    EXPECT_EQ(sizeOf(*plant.sparse), (Size{304, 170}));
    const VegetalGeometry& full = *plant.full;
    for (const auto& [value, expected] :
         std::vector<std::pair<float, float>>{{full.boundsMin.x, -3.07f},
                                              {full.boundsMax.x, 4.03f},
                                              {full.boundsMin.y, -8.19f},
                                              {full.boundsMax.y, -4.20f},
                                              {full.boundsMin.z, -4.08f},
                                              {full.boundsMax.z, 3.16f}})
        EXPECT_NEAR(value, expected, 0.005f);
    for (const Object& level : full.levels)
        for (const Vertex& vertex : level.vertices)
            EXPECT_NEAR(lengthVec3(vertex.normal), 1, 1e-4f); // or the light would miss it
}

// From afar too, the leaves of a plant with few levels hang on something, and a bare tree keeps its
// crown.
TEST(Vegetal, OfFewLevelsOrBareKeepsItsBranches) {
    for (const auto& [depth, leafSize] : {std::pair(1, 1.5f), {2, 1.5f}, {3, 0.0f}}) {
        const Vegetal plant = grown({.depth = depth, .leafSize = leafSize, .leafLevel = depth});
        for (int level = 0; level < depth; ++level)
            EXPECT_FALSE(plant.sparse->levels[level].faces.empty()) << depth << level;
    }
}

TEST(Vegetal, KindsOfPlants) {
    struct Case {
        const char* what;
        VegetalParams params;
        std::vector<size_t> faces; // of each level
    };
    std::vector<Case> cases;
    const auto add = [&](const char* what, std::vector<size_t> faces, auto change) {
        cases.push_back({what, {}, std::move(faces)});
        change(cases.back().params);
    };
    add("one leaf", {4}, [](VegetalParams& p) { p.depth = 0; });
    add("a bush of leaves", {12, 48, 64}, [](VegetalParams& p) { p.depth = 2, p.leafLevel = 0; });
    add("a bare tree", {36, 40, 160, 0}, [](VegetalParams& p) { p.leafSize = 0; });
    add("straight branches", {36, 40, 160, 256}, [](VegetalParams& p) { p.distort = 0; });
    add("nearly straight branches", {36, 40, 160, 256}, [](VegetalParams& p) { p.distort = 4; });
    add("one child each", {36, 10, 10, 4}, [](VegetalParams& p) { p.leaf = 0.19999999f; });
    for (const Case& c : cases) {
        const Vegetal plant = grown(c.params);
        std::vector<size_t> faces;
        for (const Object& level : plant.full->levels) faces.push_back(level.faces.size());
        EXPECT_EQ(faces, c.faces) << c.what;
    }
}

TEST(Vegetal, ManyPlantsCanBeOfOneKind) {
    Vegetal first = grown({}), other = first;
    ASSERT_TRUE(buildVegetal(other, false, 7).ok());
    EXPECT_EQ(sizeOf(*first.full), sizeOf(*other.full));
    EXPECT_NE(first.full->boundsMin, other.full->boundsMin);
    ASSERT_TRUE(buildVegetal(other, false, 1000).ok()); // the numbers begin again
    EXPECT_EQ(first.full->boundsMin, other.full->boundsMin);
}

TEST(Vegetal, TheTopFollowsTheWindAndTheFootStands) {
    const Vegetal plant = grown({}, true);
    const Vertex* top = nullptr;
    for (const Object& level : plant.full->levels) {
        for (const Vertex& vertex : level.vertices) {
            EXPECT_FLOAT_EQ(vertex.boneWeights[0] + vertex.boneWeights[1], 1);
            if (!top || vertex.localPosition.y < top->localPosition.y) top = &vertex;
        }
    }
    EXPECT_EQ(top->boneWeights[1], 1);
    EXPECT_GT(plant.full->levels[0].vertices.back().boneWeights[0], 0.99f);
}

TEST(Vegetal, RefusesGiantsBeforeTheyGrow) {
    for (const auto change : std::vector<void (*)(VegetalParams&)>{
             [](VegetalParams& p) { p.depth = 9, p.leaf = 1; },
             [](VegetalParams& p) { p.depth = 10; },
             [](VegetalParams& p) { p.depth = -1; },
             [](VegetalParams& p) { p.leaf = 4e9f; },
             [](VegetalParams& p) { p.lod = 4e9f; },
             [](VegetalParams& p) { p.noding = NAN; },
             [](VegetalParams& p) { p.size = INFINITY; },
         }) {
        Vegetal vegetal;
        change(vegetal.params);
        EXPECT_FALSE(buildVegetal(vegetal, false).ok());
        EXPECT_EQ(vegetal.full, nullptr);
    }
}
