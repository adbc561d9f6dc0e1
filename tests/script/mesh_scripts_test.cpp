// The mesh scripts that come with the program make solids without holes, whatever one draws.
#include "run_script.h"

#include <array>
#include <cmath>
#include <map>

#include "platform/files.h"

namespace korvane::test {
namespace {

using Point = std::array<float, 3>;

struct Drawn {
    std::vector<std::array<int32_t, 2>> line;
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    std::vector<Point> vertices;
    std::vector<std::array<int32_t, 3>> faces;
    bool turnedOver = false;
};
Drawn drawn;

int32_t nothing(ScriptCall&) { return 0; }

const ScriptBindings& shapeBindings() {
    static const ScriptBindings bindings(
        {{"PI", 3.1415927f},
         {"X0", &std::as_const(drawn.left)},
         {"Y0", &std::as_const(drawn.top)},
         {"X1", &std::as_const(drawn.right)},
         {"Y1", &std::as_const(drawn.bottom)}},
        {{"int GetShapeLength()", [](ScriptCall&) { return int32_t(drawn.line.size()); }},
         {"int GetValueShapeX(int n)",
          [](ScriptCall& call) { return drawn.line.at(call[0].intValue)[0]; }},
         {"int GetValueShapeY(int n)",
          [](ScriptCall& call) { return drawn.line.at(call[0].intValue)[1]; }},
         {"int Init(int nv,int nf)",
          [](ScriptCall& call) -> int32_t {
              drawn.vertices.assign(call[0].intValue, {NAN, NAN, NAN});
              drawn.faces.assign(call[1].intValue, {-1, -1, -1});
              return 0;
          }},
         {"int SetVertices(int n,float x,float y,float z)",
          [](ScriptCall& call) -> int32_t {
              drawn.vertices.at(call[0].intValue) = {call[1].floatValue, call[2].floatValue,
                                                     call[3].floatValue};
              return 0;
          }},
         {"int SetFaces(int n,int a,int b,int c)",
          [](ScriptCall& call) -> int32_t {
              drawn.faces.at(call[0].intValue) = {call[1].intValue, call[2].intValue,
                                                  call[3].intValue};
              return 0;
          }},
         {"int InverseOrientation()",
          [](ScriptCall&) -> int32_t { return drawn.turnedOver = !drawn.turnedOver; }},
         {"int SetVerticesMap(int n,float x,float y)", nothing},
         {"int SetFacePointers()", nothing},
         {"int CalculateNormals()", nothing},
         {"int SetRefTexture()", nothing},
         {"int SetName(char *s)", nothing}});
    return bindings;
}

// Positive when the faces look outwards.
double volume() {
    double sum = 0;
    for (const auto& face : drawn.faces) {
        const auto &a = drawn.vertices[face[0]], &b = drawn.vertices[face[1]],
                   &c = drawn.vertices[face[2]];
        sum += a[0] * (c[1] * b[2] - c[2] * b[1]) + a[1] * (c[2] * b[0] - c[0] * b[2]) +
               a[2] * (c[0] * b[1] - c[1] * b[0]);
    }
    return (drawn.turnedOver ? -sum : sum) / 6;
}

// Edges that no other face runs along the other way.
int openEdges() {
    std::map<std::pair<Point, Point>, int> uses;
    for (const auto& face : drawn.faces)
        for (int k = 0; k < 3; ++k) {
            const Point &from = drawn.vertices.at(face[k]),
                        &to = drawn.vertices.at(face[(k + 1) % 3]);
            ++uses[{from, to}];
            --uses[{to, from}];
        }
    int open = 0;
    for (const auto& [edge, count] : uses) open += count > 0;
    return open;
}

std::vector<std::array<int32_t, 2>> curve(int count, double turn) {
    std::vector<std::array<int32_t, 2>> line;
    for (int i = 0; i < count; ++i)
        line.push_back({int32_t(400 + 150 * std::cos(turn * i / count)),
                        int32_t(300 + 90 * std::sin(turn * i / count))});
    return line;
}

TEST(MeshScripts, MakeClosedSolids) {
    const std::vector<std::array<int32_t, 2>> corner{{10, 10}, {210, 10}, {210, 60},
                                                     {60, 60}, {60, 210}, {10, 210}};
    const std::vector<std::array<int32_t, 2>> cornerBack(corner.rbegin(), corner.rend());
    const struct {
        const char* script;
        const char* what;
        std::vector<std::array<int32_t, 2>> line;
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
        drawn = {};
        drawn.line = c.line;
        drawn.left = drawn.top = 100000;
        for (const auto& [x, y] : c.line) {
            drawn.left = std::min(drawn.left, x), drawn.right = std::max(drawn.right, x);
            drawn.top = std::min(drawn.top, y), drawn.bottom = std::max(drawn.bottom, y);
        }
        const auto file =
            readFile(std::string(FIXTURES "/../../program/Scripts/") + c.script + ".mesh");
        ASSERT_TRUE(file) << file.reason();
        const ScriptBuild build = compileScriptProgram(
            "{\nvoid LOOP()\n{\n" + std::string(file->begin(), file->end()) + "\n}\n}\n",
            shapeBindings());
        ASSERT_TRUE(build.program) << build.scriptMessageList.front();
        EXPECT_TRUE(build.scriptMessageList.empty()) << build.scriptMessageList.front();
        runScriptFunction(*build.program, build.program->loopFunction);

        EXPECT_EQ(openEdges(), 0);
        EXPECT_GE(volume(), c.least);
        EXPECT_LE(volume(), c.most);
    }
}

} // namespace
} // namespace korvane::test
