// What mesh scripts make. Those that come with the program make solids without holes, whatever one
// draws.
#include "script_api/shape_builtins.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include <gtest/gtest.h>

#include "../core/closed_shapes.h"
#include "core/box.h"
#include "platform/files.h"
#include "support/fixtures.h"
#include "support/random_call.h"

namespace korvane {
namespace {

MadeShapes run(const std::string& text, ShapeRequest request = {}) {
    const ScriptBuild build = compileMeshScriptText(text);
    EXPECT_EQ(build.scriptMessageList, std::vector<std::string>());
    return build.program ? runShapeScript(*build.program, std::move(request)) : MadeShapes();
}

// Edges that no other face runs along the other way.
int openEdges(const Object& object) {
    std::map<std::array<float, 6>, int> uses;
    for (const Face& face : object.faces)
        for (int k = 0; k < 3; ++k) {
            const Vec3 a = object.corner(face, k).localPosition,
                       b = object.corner(face, (k + 1) % 3).localPosition;
            ++uses[{a.x, a.y, a.z, b.x, b.y, b.z}];
            --uses[{b.x, b.y, b.z, a.x, a.y, a.z}];
        }
    int open = 0;
    for (const auto& [edge, count] : uses) open += count > 0;
    return open;
}

std::vector<PixelPoint> curve(int count, double turn) {
    std::vector<PixelPoint> line;
    for (int i = 0; i < count; ++i)
        line.push_back({int32_t(400 + 150 * std::cos(turn * i / count)),
                        int32_t(300 + 90 * std::sin(turn * i / count))});
    return line;
}

TEST(MeshScripts, MakeClosedSolids) {
    const std::vector<PixelPoint> corner{{10, 10}, {210, 10}, {210, 60},
                                         {60, 60}, {60, 210}, {10, 210}};
    const std::vector<PixelPoint> cornerBack(corner.rbegin(), corner.rend());
    const struct {
        const char* script;
        const char* what;
        std::vector<PixelPoint> line;
        double least, most; // volume
    } cases[]{
        // 17,500 of 200 x 200 pixels, which are 8 x 8 units
        {"basic", "a corner", corner, 27.9, 28.1},
        {"basic", "a corner the other way round", cornerBack, 27.9, 28.1},
        {"basic", "an ellipse of many points", curve(300, 6.2), 29, 30.5},
        {"turned", "downwards", {{60, 0}, {60, 120}}, 0, 1},
        {"turned", "an arc", curve(100, -3.1), 20, 200},
        {"turned", "an arc upwards", curve(100, 3.1), 20, 200},
        {"wall", "a straight line", {{0, 50}, {120, 50}}, 14.3, 14.5},
        {"wall", "a bend", curve(200, 3), 10, 30},
        {"wall", "a bend the other way", curve(200, -3), 10, 30},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.script) + ": " + c.what);
        const auto file = readFile(fixture("../../program/Scripts/") + c.script + ".mesh");
        ASSERT_TRUE(file) << file.reason();
        const MadeShapes made = run({file->begin(), file->end()}, {.shapePoints = c.line});
        ASSERT_EQ(made.objects.size(), 1u) << made.refusal;
        EXPECT_EQ(openEdges(made.objects[0]), 0);
        EXPECT_GE(enclosedVolume(made.objects[0]), c.least);
        EXPECT_LE(enclosedVolume(made.objects[0]), c.most);
    }
}

TEST(ShapeBuiltins, MakeAndRefineTheLastObjectAndNothingElse) {
    const struct {
        const char* text;
        std::vector<size_t> faces; // of each object
        bool isRefused = false;
    } cases[]{
        {"Tesselate(); Bevel(); SetVertices(0,1,1,1); Scaling(2,2,2);", {}},
        {"Cube(1,1,1); Cube(2,1,4); Tesselate();", {12, 48}},
        {"Cube(1,1,1); SetFacesTag(3,1); TesselateSelected();", {15}},
        {"Cube(2,2,2); Tesselate(); Optimize();", {12}},
        {"Cube(1,1,1); Bevel();", {156}},
        {"Init(3,1); SetFaces(0,0,1,3); SetFaces(1,0,1,2); SetVertices(-1,0,0,0); Tesselate();",
         {4},
         true},
        {"Cube(1,1,1); Init(-1,4); Tesselate();", {12}, true},
        {"Init(0,4);", {}, true},
        {"Init(3,300001);", {}, true},
        {"Init(3,100000); Tesselate();", {100000}, true},
        {"Cube(1,1,1); Scaling(2000000000,1,1);", {12}, true},
        {"Init(4,2); SetVertices(9,1,1,1);", {2}, true},
        {"Init(4,2); SetFaces(0,0,1,7);", {2}, true},
        {"int i; for (i=0;i<4;i++) Cube(1,1,1); Tesselate();", {12, 12, 12}, true},
    };
    for (const auto& c : cases) {
        const MadeShapes made = run(c.text, {.room = 3, .askPlacement = [] {
                                                 return Vec3{1, 2, 3};
                                             }});
        std::vector<size_t> faces;
        for (const Object& object : made.objects) {
            faces.push_back(object.faces.size());
            EXPECT_EQ(object.position, (Vec3{1, 2, 3})) << c.text;
        }
        EXPECT_EQ(faces, c.faces) << c.text;
        EXPECT_EQ(!made.refusal.empty(), c.isRefused) << c.text;
    }
}

TEST(ShapeBuiltins, EachObjectAsksForItsPlaceUntilTheUserHasEnough) {
    const std::string threeCubes = "int i; for (i=0;i<3;i++) Cube(1,1,1);";
    for (const int wanted : {3, 2}) {
        int asked = 0;
        const auto ask = [&]() -> std::optional<Vec3> {
            if (asked == wanted) return {};
            return Vec3{float(++asked), 0, 0};
        };
        const auto objects = run(threeCubes, {.askPlacement = ask}).objects;
        EXPECT_EQ(objects.size(), wanted == 3 ? 3u : 0u);
        for (size_t i = 0; i < objects.size(); ++i) EXPECT_EQ(objects[i].position.x, float(i + 1));
    }
}

TEST(ShapeBuiltins, TellEachFaultyLineAndKeepNothingUnfinished) {
    auto [program, messages, error] =
        compileMeshScriptText("int i;\nInit(3,1);\n"
                              "for (i=0;i<9;i++) SetFaces(i,0,1,2);\n"
                              "SetVertices(3,1,1,1);\nwhile (R>0.0) i=99;");
    ASSERT_TRUE(program) << messages[0];
    program->file = "fence.mesh";
    const int i = findScriptLocalIndex(*program, program->loopFunction, "i");
    scriptHost.mayContinue = [i, &script = *program] {
        return getScriptVariable(script, script.loopFunction, i).words->i != 99;
    };
    const MadeShapes made = runShapeScript(*program, {});
    scriptHost = {};
    EXPECT_TRUE(made.objects.empty());
    EXPECT_EQ(made.refusal,
              "fence.mesh: In line 3 -> SetFaces: there is no face 1. The mesh has 1.\n"
              "fence.mesh: In line 4 -> SetVertices: there is no vertex 3. The mesh has 3.");
}

TEST(ShapeBuiltins, NoArgumentsGiveAMeshThatCannotBeDrawn) {
    const std::vector<std::string> wholes{"-1", "0", "1", "3", "2147483647", "-2147483647-1"};
    const std::vector<std::string> fractions{
        "-1.0", "0.0", "2.5", "900000000.0", "900000000.0*900000000.0", "sqrt(-1.0)"};
    const auto& rows = shapeBuiltins().functions;
    RandomNumbers random;
    for (int round = 0; round < 300; ++round) {
        std::string text = "Cube(1,2,3);";
        for (int i = 0; i < 12; ++i) text += randomCall(random, rows, wholes, fractions);
        const auto [program, messages, error] = compileMeshScriptText(text);
        ASSERT_TRUE(program) << messages[0];
        for (const Object& object : runShapeScript(*program, {}).objects) {
            for (const Face& face : object.faces)
                ASSERT_LT(std::ranges::max(face.indices), object.vertexCount()) << text;
            for (const Vertex& vertex : object.vertices)
                ASSERT_TRUE(std::isfinite(lengthVec3(vertex.localPosition))) << text;
        }
    }
}

TEST(ShapeBuiltins, SmoothingCutsCornersAndLeavesTheBox) {
    const MadeShapes made = run(R"(int i;
        SmoothShape();
        Init(GetShapeLength(),0);
        for (i=0;i<GetShapeLength();i++) SetVertices(i,GetValueShapeX(i),GetValueShapeY(i),0);
        Position(X0,GetValueShapeMaxY(0),R);)",
                                {.shapePoints = {{0, 0}, {30, 0}, {30, 30}}, .size = 4});
    ASSERT_EQ(made.objects.size(), 1u);
    std::vector<Vec3> points;
    for (const Vertex& vertex : made.objects[0].vertices) points.push_back(vertex.localPosition);
    EXPECT_EQ(points,
              (std::vector<Vec3>{{10, 0, 0}, {20, 0, 0}, {30, 10, 0}, {30, 20, 0}, {30, 30, 0}}));
    EXPECT_EQ(made.objects[0].position, (Vec3{0, 30, 4}));
}

TEST(ShapeBuiltins, AMessageNamesTheLineOfTheUsersText) {
    const ScriptBuild build = compileMeshScriptText("Cube(1,1,1);\nNoSuchThing();");
    ASSERT_FALSE(build.program);
    EXPECT_NE(build.scriptMessageList.at(0).find(" 2"), std::string::npos)
        << build.scriptMessageList[0];
}

} // namespace
} // namespace korvane
