// The parametric shapes, for everything that their dialog lets people type.
#include "modelling/primitives.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "../core/closed_shapes.h"
#include "core/mesh_limits.h"
#include "core/weld.h"
#include "modelling/stairs.h"
#include "modelling/tunnels.h"

using namespace korvane;

namespace {

constexpr double pi = 3.14159265358979;

// A closed shape has a negative volume when it looks inwards.
struct Shape {
    const char* name;
    std::function<Result<Object>(int64_t n)> build;
    std::function<double(int64_t n)> volume;
    double roundness = 0; // the formula is that of the round shape: it holds for large n
};

const std::vector<Shape> closedShapes{
    {"box", [](int64_t) { return buildBoxMesh(2, 4, 6); }, [](int64_t) { return 48; }},
    {"script box", [](int64_t) { return buildScriptBoxMesh(2, 4, 6); }, [](int64_t) { return 48; }},
    {"textured box", [](int64_t) { return buildTexturedBoxMesh(2, 4, 6); },
     [](int64_t) { return -48; }},
    {"prism", [](int64_t) { return buildPrismMesh(2, 5); },
     [](int64_t) { return -5 * polygonArea(2, 3); }},
    {"cone", [](int64_t n) { return buildConeMesh(6, 2, n); },
     [](int64_t n) { return 2 * polygonArea(2, n); }},
    {"cylinder", [](int64_t n) { return buildCylinderMesh(6, 2, n); },
     [](int64_t n) { return -6 * polygonArea(2, n); }},
    {"cylinder along z", [](int64_t n) { return buildCylinderZMesh(6, 2, n); },
     [](int64_t n) { return 6 * polygonArea(2, n); }},
    {"arrow", [](int64_t n) { return buildArrowMesh(15, 1, n); },
     [](int64_t n) { return 12 * polygonArea(1, n) + polygonArea(2, n); }},
    {"torus", [](int64_t n) { return buildTorusMesh(5, 1, n); },
     [](int64_t) { return -2 * pi * pi * 5; }, 0.01},
    {"script sphere", [](int64_t n) { return buildSphereZMesh(3, n); },
     [](int64_t) { return 36 * pi; }, 0.01},
    {"sphere", [](int64_t n) { return buildUvSphereMesh(3, n); }, [](int64_t) { return -36 * pi; },
     0.01},
    {"triangle sphere", [](int64_t n) { return buildTriangleSphereMesh(3, n); },
     [](int64_t) { return -36 * pi; }, 0.01},
    {"sky", [](int64_t n) { return buildSkySphereMesh(3, n, true); },
     [](int64_t) { return -36 * pi; }, 0.01},
    {"arc", [](int64_t n) { return buildArcMesh(4, 1, n); },
     [](int64_t n) { return 2 * (polygonArea(5, 2 * n) - polygonArea(4, 2 * n)) / 2; }},
    {"half pipe", [](int64_t n) { return buildHalfPipeMesh(4, 5, 8, n); },
     [](int64_t n) { return 16 * (polygonArea(5, 2 * n) - polygonArea(4, 2 * n)) / 2; }},
    {"stairs", [](int64_t n) { return buildStairsMesh(8, 4, 3, 2, n, -1, 0); },
     [](int64_t n) { return -8 * 3 * (4 - 1.0 / double(n - 1)); }},
    {"tunnel", [](int64_t n) { return buildTunnelStyle1Mesh(4, 6, 10, n); },
     [](int64_t n) { return -10 * (4 * 3.6 + polygonArea(2, 4 * n - 2) / 2); }},
    {"tunnel of style 2", [](int64_t n) { return buildTunnelStyle2Mesh(4, 6, 10, n); },
     [](int64_t n) { return -10 * (4 * 3.6 + polygonArea(2, 2 * n - 4) / 2); }},
    {"winding stairs",
     [](int64_t n) {
         return buildStairsMesh(8, 4, 1, 0, n, 20, 180.0f / float(std::max<int64_t>(n, 1)));
     },
     [](int64_t n) { return -4 * (polygonArea(20.5, 2 * n) - polygonArea(19.5, 2 * n)) / 2; }},
};

Measures measuresByPosition(const Object& mesh) {
    return measuresOf(weldObjectByDistance(mesh, 1e-6f));
}

} // namespace

TEST(Primitives, EncloseTheVolumeOfTheirFormula) {
    for (const Shape& shape : closedShapes) {
        for (const int64_t n : {4, 5, 8, 9, 14, 60}) {
            if (shape.roundness > 0 && n < 60) continue;
            const Object mesh = *shape.build(n);
            const double volume = shape.volume(n);
            EXPECT_NEAR(measuresByPosition(mesh).volume, volume,
                        std::max(shape.roundness, 1e-5) * std::abs(volume))
                << shape.name << " of " << n;
        }
    }
}

TEST(Primitives, AreClosedForEveryNumberTyped) {
    for (const Shape& shape : closedShapes) {
        for (int64_t n = 0; n <= 60; ++n) {
            const Object mesh = *shape.build(n);
            EXPECT_EQ(measuresByPosition(mesh).openEdges, 0u) << shape.name << " of " << n;
            for (const Vertex& vertex : mesh.vertices) {
                EXPECT_TRUE(std::isfinite(dotVec3(vertex.localPosition, vertex.localPosition)));
                EXPECT_TRUE(std::isfinite(vertex.uv.x + vertex.uv.y)) << shape.name << " of " << n;
            }
        }
    }
}

TEST(Primitives, HalfRingsOfOnePieceAreNoFlatSheets) {
    EXPECT_GT(measuresByPosition(*buildArcMesh(4, 1, 1)).volume, 1);
    EXPECT_GT(measuresByPosition(*buildHalfPipeMesh(4, 5, 8, 1)).volume, 1);
}

// Else a slice of the side is as dark as the base.
TEST(Primitives, AConeHasASharpRim) {
    const Object cone = *buildConeMesh(6, 2, 8);
    for (const Face& face : cone.faces)
        for (const uint32_t corner : face.indices)
            EXPECT_EQ(face.normal.y > 0.99f, cone.vertices[corner].normal.y > 0.99f);
}

// A seam that is missing, or a ring turned without its texture, shows as a smear.
TEST(Primitives, TexturesRunEvenlyAcrossTheirSeams) {
    constexpr int n = 16;
    for (const Object& mesh :
         {*buildTorusMesh(5, 1, n), *buildUvSphereMesh(3, n), *buildTriangleSphereMesh(3, n),
          *buildSphereZMesh(3, n), *buildGridMesh(3, 3, n)}) {
        for (const Face& face : mesh.faces) {
            if (face.indices[0] < 2 && mesh.vertices[0].uv.x < 0) continue; // at a pole
            for (int k = 0; k < 3; ++k) {
                const Vec2 run = mesh.corner(face, k).uv - mesh.corner(face, (k + 1) % 3).uv;
                EXPECT_LT(std::abs(run.x), 1.6f / n);
                EXPECT_LT(std::abs(run.y), 1.1f / n);
            }
        }
    }
}

TEST(Primitives, LowStairsAndTunnelsStayRooms) {
    const float rise = 10.0f / 3;
    EXPECT_NEAR(measuresOf(*buildStairsMesh(8, 0.1f, 3, 10, 4, -1, 0)).volume,
                -8 * 3 * (1.1 * rise - rise / 2), 1e-3);
    for (const auto build : {buildTunnelStyle1Mesh, buildTunnelStyle2Mesh}) {
        const Object tunnel = *build(20, 4, 5, 12);
        EXPECT_LT(measuresOf(tunnel).volume, -200);
        for (const Vertex& vertex : tunnel.vertices) EXPECT_LE(vertex.localPosition.y, 2);
    }
}

TEST(Primitives, RefusesWhatNoMeshCanHold) {
    for (const Shape& shape : closedShapes) {
        for (const int64_t n : {int64_t(400000), int64_t(1) << 33, INT64_MAX}) {
            const auto mesh = shape.build(n);
            EXPECT_TRUE(!mesh || mesh->faceCount() <= 12) << shape.name; // boxes have no count
        }
        EXPECT_EQ(measuresByPosition(*shape.build(-5)).openEdges, 0u) << shape.name;
    }
    EXPECT_TRUE(buildUvSphereMesh(1, 387).ok());
    EXPECT_FALSE(buildUvSphereMesh(1, 388).ok());
    EXPECT_FALSE(buildArcMesh(4, INFINITY, 8).ok()); // a thickness divided by a typed 0
}

TEST(Primitives, DimensionsOfZeroMakeFlatShapesNotBrokenOnes) {
    for (const auto& built : {buildTunnelStyle1Mesh(0, 0, 0, 8), buildTunnelStyle2Mesh(4, 0, 4, 8),
                              buildStairsMesh(0, 0, 0, 0, 8, -1, 0), buildCylinderMesh(0, 0, 8),
                              buildTorusMesh(0, 0, 8), buildArcMesh(0, 0, 8)}) {
        ASSERT_TRUE(built.ok());
        for (const Vertex& vertex : built->vertices)
            EXPECT_TRUE(std::isfinite(vertex.localPosition.x + vertex.localPosition.y +
                                      vertex.uv.x + vertex.uv.y + vertex.normal.x));
    }
}
