#include "modelling/mesh_script.h"

#include <gtest/gtest.h>

#include "../core/closed_shapes.h"
#include "core/weld.h"
#include "modelling/primitives.h"

using namespace korvane;

namespace {

struct Outcome {
    Object mesh;
    std::vector<std::string> warnings;
};

Outcome run(const std::string& script, const std::array<const Object*, 4>& inputs = {}) {
    VertexFacePool pool;
    auto result = runMeshGenScript(pool, script, inputs);
    EXPECT_TRUE(result.ok()) << result.reason();
    return {createObjectFromPool(pool), result ? *result : std::vector<std::string>()};
}

} // namespace

TEST(MeshScript, TesselatesAnInputInItsPlace) {
    Object triangle = meshOf({{0, 0, 0}, {8, 0, 0}, {0, 8, 0}}, {{0, 1, 2}});
    triangle.position = {1, 2, 3};
    const Outcome refined = run(
        "OBJ1 TESSELATE\nOBJ1 TESSELATE\nOBJ1 TESSELATE\nOBJ DUPLICATE OBJ1\nEND\n", {&triangle});
    EXPECT_EQ(refined.mesh.faces.size(), 64u);
    EXPECT_EQ(refined.mesh.vertices[1].localPosition, (Vec3{9, 2, 3}));
    EXPECT_TRUE(refined.warnings.empty());
    EXPECT_EQ(triangle.faces.size(), 1u);
}

TEST(MeshScript, EveryCommandOnItsOwn) {
    struct Case {
        const char* script;
        size_t vertices, faces;
        double volume;
    };
    for (const Case& c : std::vector<Case>{
             {"OBJ1 CUBE 2 2 2\nEND\n", 0, 0, 0}, // not the result
             {"R CUBE 2 4 6\nR POS 1 0 0", 24, 12, 48},
             {"R CUBE 2 4 6\nR INVERSE", 24, 12, -48},
             {"R CUBE 2 2 2 R ROT 0 45 0 R CENTER R RADIUS END", 24, 12, 8},
             {"R CYLINDER 6 2 4", 22, 16, 48},
             {"R PLANE 2", 4, 2, 0},
             {"R PLANE 2\nR TESSELATE\nR NORMALIZE", 9, 8, 0},
             {"OBJ1 CUBE 2 2 2\nOBJ2 CUBE 1 1 1\nOBJ2 POS 5 0 0\nR ADD OBJ1 OBJ2", 48, 24, 9},
             {"R ADD OBJ1 OBJ2", 0, 0, 0},
             {"R CUBE 2 2 2\nR TEXTURE 3\nR TAG_NT 3\nR RESET\nR TESSELATE_SELECTED 0", 54, 48, 8},
             {"OBJ2 CUBE 2 2 2\nR DUPLICATE_SELECTED OBJ2 0\nR DUPLICATE_SELECTED OBJ2 1", 0, 0, 0},
             {"R CUBE 2 2 2\nR BOOLEEN OBJ1 OBJ1", 24, 12, 8},
             {"R CUBE 2 2 2\nOBJ1 ADD OBJ2 OBJ3\nADD BOOLEEN R OBJ1", 24, 12, 8}}) {
        const Outcome result = run(c.script);
        EXPECT_EQ(result.mesh.vertices.size(), c.vertices) << c.script;
        EXPECT_EQ(result.mesh.faces.size(), c.faces) << c.script;
        EXPECT_NEAR(measuresOf(result.mesh).volume, c.volume, 1e-4) << c.script;
        EXPECT_TRUE(result.warnings.empty()) << c.script << ": " << result.warnings[0];
    }
}

TEST(MeshScript, CutsTwoHolesIntoOneBlock) {
    const Outcome result = run("OBJ1 CUBE 8 8 8\nOBJ2 CUBE 2 2 10\nOBJ2 POS 2 2 0\n"
                               "OBJ3 CUBE 2 2 10\nOBJ3 POS -2 -2 0\n"
                               "SUB BOOLEEN OBJ1 OBJ2\nSUB BOOLEEN OBJ1 OBJ3\n"
                               "R ADD OBJ1 OBJ2\nR ADD R OBJ3\nEND\n");
    EXPECT_NEAR(measuresOf(result.mesh).volume, 448, 1e-3);
}

TEST(MeshScript, CalculatesAndShades) {
    // A0 = 3, A1 = -12, A2 = (8 / 4 - 3) = -1, A3 = 1 + 0
    const Outcome result = run("A0 MOV 3\nA1 MUL A0 4\nA1 NEG\nA2 DIV 8 4\nA2 SUB A2 A0\n"
                               "A3 ADD 1 0\nRGB0 1 0 0\nRGB1 0 0 1\n"
                               "R CUBE 2 2 2\nR DIFFUSE Y A2 A3 RGB0 RGB1\n");
    for (const Vertex& vertex : result.mesh.vertices) {
        const bool isLow = vertex.localPosition.y < 0;
        EXPECT_EQ(vertex.colour, (std::array<float, 4>{isLow ? 1.0f : 0, 0, isLow ? 0 : 1.0f, 1}));
    }
    const Outcome radius = run("OBJ1 CUBE 0 6 8\nA0 RADIUS OBJ1\nRGB1 1 1 1\nR PLANE 9\n"
                               "R DIFFUSE X A0 A0 RGB0 RGB1\n"); // half black, half white at 5
    EXPECT_EQ(radius.mesh.vertices[0].colour[0], 0);
    EXPECT_EQ(radius.mesh.vertices[1].colour[0], 1);
}

TEST(MeshScript, CombinesSolids) {
    const std::string solids = "OBJ1 CUBE 4 4 4\nOBJ2 CUBE 2 2 8\nOBJ2 POS 0.5 0 0\n";
    for (const auto& [command, volume] :
         std::vector<std::pair<std::string, double>>{{"ADD BOOLEEN OBJ1 OBJ2\n", 64 + 16},
                                                     {"SUB BOOLEEN OBJ1 OBJ2\n", 64 - 16},
                                                     {"SUB BOOLEEN OBJ2 OBJ1\n", 16}}) {
        const Outcome result = run(solids + command + "R ADD OBJ1 OBJ2\n");
        const Measures measures = measuresOf(weldObjectByDistance(result.mesh, 1e-4f));
        EXPECT_EQ(measures.openEdges, 0u) << command;
        EXPECT_NEAR(measures.volume, volume, 1e-3) << command;
    }
}

TEST(MeshScript, TellsTheLineOfAMistake) {
    for (const auto& [script, warning] : std::vector<std::pair<const char*, const char*>>{
             {"R CUBE 1 1 1\nR BEND\n", "line 2: unknown command \"BEND\""},
             {"R CUBE 1 x 1\n", "line 1: \"x\" is no number"},
             {"A0 ADD 1 1\nA0 DIV 1 0\n", "line 2: a division by 0"},
             {"R DIFFUSE X 0 1 RGB0 red", "line 1: \"red\" is no colour"}}) {
        EXPECT_EQ(run(script).warnings, (std::vector<std::string>{warning}));
    }
    VertexFacePool pool;
    for (const char* segments : {"1000000000", "5000000000"}) {
        const auto giant =
            runMeshGenScript(pool, "R CUBE 1 1 1\nR SPHERE 1 " + std::string(segments), {});
        EXPECT_EQ(giant.reason().substr(0, 8), "line 2: ") << segments;
    }
    std::string many = "R CUBE 1 1 1\n";
    for (int i = 0; i < 9; ++i) many += "R TESSELATE\n";
    EXPECT_FALSE(runMeshGenScript(pool, many, {}).ok());
    EXPECT_TRUE(pool.vertices.empty());
}
