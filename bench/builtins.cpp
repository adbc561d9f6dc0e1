// What the built-ins of a scene's script cost in each frame.
#include "compare.h"

#include <lua.hpp>

#include <embree3/rtcore.h>

#include "embree_scene.h"
#include "modelling/primitives.h"
#include "physics/particles.h"
#include "platform/files.h"
#include "scene/scene.h"
#include "script/script.h"
#include "script_api/scene_builtins.h"

namespace korvane::bench {
namespace {

void measureParticles() {
    constexpr size_t count = 100'000;
    ParticleEmitter emitter{.capacity = count};
    // Each has its own age, so that some end and are made anew in every frame.
    const auto fill = [&] {
        for (size_t i = emitter.particles.size(); i < count; ++i) {
            addFireParticle(emitter, {float(i % 300), 0, float(i / 300)}, {1, 0.6f, 0.2f}, 0);
            emitter.particles.back().life = float(1 + i % 200);
        }
    };
    measure(
        "a frame of 100,000 moving particles",
        [&] {
            fill();
            updateParticles(emitter, 1);
            keep(emitter.particles.front());
        },
        "before they are drawn; the aim is 5 ms");
}

// The functions of the sample game, line for line, and the search as a Lua programmer would add it.
constexpr const char* noughtsInLua = R"(
local board, chosen = {}, 0
for i = 0, 98 do board[i] = 0 end
local function three(a, b, c) return board[a] ~= 0 and board[a] == board[b] and board[a] == board[c] end
local function isWon(at)
    return three(at, at+1, at+2) or three(at+3, at+4, at+5) or three(at+6, at+7, at+8)
        or three(at, at+3, at+6) or three(at+1, at+4, at+7) or three(at+2, at+5, at+8)
        or three(at, at+4, at+8) or three(at+2, at+4, at+6)
end
local function emptySquares(at)
    local count = 0
    for i = 0, 8 do if board[at+i] == 0 then count = count + 1 end end
    return count
end
local function emptySquare(at, number)
    for i = 0, 8 do
        if board[at+i] == 0 then number = number - 1 end
        if number < 0 then return i end
    end
end
local function search(depth, color, best, beta)
    local at = 9 * depth
    local moves = isWon(at) and 0 or emptySquares(at)
    if moves == 0 then return isWon(at) and depth - 20 or 0 end
    for move = 0, moves - 1 do
        for i = 0, 8 do board[at+9+i] = board[at+i] end
        board[at+9+emptySquare(at, move)] = 1 + color
        local value = -search(depth + 1, 1 - color, -beta, -best)
        if value > best then
            best = value
            if depth == 0 then chosen = emptySquare(0, move) end
        end
        if best >= beta then break end
    end
    return best
end
return search(0, 0, -100000, 100000)
)";

ScriptBuild compiled(const std::string& text) {
    return compileScriptProgram('{' + text + "\n}\n", sceneBuiltins(), 1);
}

void compareSearch() {
    const Bytes game = *readFile(programFolder() + "/../tools/games/noughts.txt");
    const ScriptBuild build = compiled({game.begin(), game.end()});
    const int think = findScriptFunctionIndex(*build.program, "think");
    lua_State* const lua = luaL_newstate();
    luaL_loadstring(lua, noughtsInLua);
    compare(
        "noughts and crosses from the empty board", "Lua",
        [&] { keep(runScriptFunction(*build.program, think)); },
        [&] {
            lua_pushvalue(lua, -1);
            lua_call(lua, 0, 0);
        });
    lua_close(lua);
}

void compareSegments() {
    const Object& ball =
        *theScene.worldObjects[*appendObject(theScene.worldObjects, *buildUvSphereMesh(60, 225))];
    const ScriptBuild build = compiled(R"(
int LOOP()
{
    int i;
    for (i=0;i<10000;i++) distanceTo(0,i%100-49.7,0,i/100-49.7,0,100,0);
    return 0;
})");
    RTCDevice device = rtcNewDevice("threads=1");
    RTCScene scene = embreeSceneOfMesh(device, ball);
    compare(
        "10,000 segments on 100,000 faces", "Embree",
        [&] { keep(runScriptFunction(*build.program, build.program->loopFunction)); },
        [&] {
            RTCIntersectContext context;
            rtcInitIntersectContext(&context);
            for (int i = 0; i < 10000; ++i) {
                RTCRayHit ray{{float(i % 100) - 49.7f, 0, float(i / 100) - 49.7f, 0, 0, 100, 0, 0,
                               1, ~0u, 0, 0},
                              {}};
                rtcIntersect1(scene, &context, &ray);
                keep(ray);
            }
        },
        "ours from a script; both trees are built before");
    rtcReleaseScene(scene);
    rtcReleaseDevice(device);
    resetScriptBuiltins();
}

const Group builtins("builtins", [] {
    compareSearch();
    compareSegments();
    measureParticles();
});

} // namespace
} // namespace korvane::bench
