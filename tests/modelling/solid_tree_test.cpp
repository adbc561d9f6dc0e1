// Points are sorted into inside and outside.
#include "modelling/solid_tree.h"

#include <gtest/gtest.h>

#include <random>

#include "modelling/primitives.h"
#include "solids.h"

using namespace korvane;

namespace {

// How much of the sky around the point the surface covers: all of it from inside.
double coveredSky(const Object& object, Vec3 point) {
    double sum = 0;
    for (const Face& face : object.faces) {
        std::array<Point3, 3> to;
        std::array<double, 3> length;
        for (int k = 0; k < 3; ++k) {
            to[k] = toPoint3(object.corner(face, k).localPosition - point);
            length[k] = lengthPoint3(to[k]);
        }
        const auto& [a, b, c] = to;
        sum += 2 * std::atan2(dotPoint3(a, crossPoint3(b, c)),
                              length[0] * length[1] * length[2] + dotPoint3(a, b) * length[2] +
                                  dotPoint3(b, c) * length[0] + dotPoint3(c, a) * length[1]);
    }
    return std::abs(sum) / 12.566370614;
}

} // namespace

TEST(SolidTree, KnowsTheInsideOfRoundAndTwistedShapes) {
    std::vector<Object> shapes;
    shapes.push_back(cubeMesh());
    shapes.push_back(*buildTriangleSphereMesh(2, 16));
    shapes.push_back(torusMesh(24, 12));
    shapes.push_back(torusMesh(7, 5));
    for (Vertex& vertex : shapes.back().vertices)
        vertex.localPosition.x *= 1 + 0.3f * std::sin(vertex.localPosition.z);
    std::mt19937 random(1);
    const auto place = [&](float reach) { return reach * (float(random() % 20001) / 10000 - 1); };
    for (const Object& shape : shapes) {
        const bool looksInwards = measuresOf(shape).volume < 0;
        const SolidTree tree = *buildSolidTreeForObject(shape, looksInwards ? -1 : 1);
        int wrong = 0;
        for (int i = 0; i < 5000; ++i) {
            const Vec3 point{place(4.5f), place(2.2f), place(4.5f)};
            wrong += isPointInsideSolidTree(tree, point) != (coveredSky(shape, point) > 0.5);
        }
        EXPECT_EQ(wrong, 0) << shape.faceCount() << " faces";
    }
}

TEST(SolidTree, TakesAnOpenFaceForTheHalfSpaceBehindIt) {
    const Object face = meshOf({{0, 0, 0}, {0, 1, 0}, {1, 0, 0}}, {{0, 1, 2}}); // looks along z
    const SolidTree tree = *buildSolidTreeForObject(face, 1);
    ASSERT_EQ(tree.size(), 1u);
    EXPECT_TRUE(isPointInsideSolidTree(tree, {50, 50, -0.1f}));
    EXPECT_FALSE(isPointInsideSolidTree(tree, {50, 50, 0}));
    EXPECT_FALSE(isPointInsideSolidTree(*buildSolidTreeForObject({}, 1), {0, 0, 0}));

    Object cube = buildScriptBoxMesh(2, 2, 2);
    for (Face& side : cube.faces) side.tag = side.normal.y < -0.5f;
    const SolidTree open = *buildSolidTreeForObject(cube, 1);
    EXPECT_TRUE(isPointInsideSolidTree(open, {0, -50, 0}));
    EXPECT_FALSE(isPointInsideSolidTree(open, {0, 50, 0}));
}

// Far from the origin no four corners lie in one plane.
TEST(SolidTree, TakesARegionThatIsNotQuiteFlatAsOnePlane) {
    const Vec3 a{0, 0, 0}, b{0, 1, 0}, c{1, 0, 0}, raised{1, 1, 0.0005f};
    const auto tree = buildSolidTreeNodes({{{0, 0, 1}, {{a, b, c}, {c, b, raised}}}});
    ASSERT_TRUE(tree.ok());
    EXPECT_EQ(tree->size(), 1u);
}

TEST(SolidTree, RefusesATangleBeforeItFillsTheMemory) {
    std::mt19937 random(1);
    std::vector<Vec3> places;
    std::vector<Triangle> faces;
    for (uint32_t i = 0; i < 3 * 1500; ++i) {
        places.push_back({float(random() % 1000), float(random() % 1000), float(random() % 1000)});
        if (i % 3 == 0) faces.push_back({i, i + 1, i + 2});
    }
    EXPECT_FALSE(buildSolidTreeForObject(meshOf(places, faces), 1).ok());
}
