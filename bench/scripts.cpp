// Scripts beside the plain Lua interpreter, each pair the same algorithm as one would write it in
// either language. Both are compiled before the clock starts, and must give the same result.
#include <cstdio>
#include <cstdlib>
#include <lua.hpp>

#include "compare.h"
#include "script/script.h"

namespace korvane::bench {
namespace {

struct Pair {
    const char* what;
    const char* ours; // the body of a program whose LOOP returns the result
    const char* lua;
};

constexpr Pair pairs[] = {
    {"loop over numbers", R"(
int LOOP()
{
    int i;
    int sum=0;
    float x=1;
    for (i=0;i<1000000;i++)
    {
        sum=sum+i%7;
        if (sum>1000) sum=sum-1000;
        x=x*0.5+i;
    }
    return sum+x/1000;
})",
     R"(
local sum, x = 0, 1.0
for i = 0, 999999 do
    sum = sum + i % 7
    if sum > 1000 then sum = sum - 1000 end
    x = x * 0.5 + i
end
return math.floor(sum + x / 1000)
)"},
    {"sieve of the primes below 200,000", R"(
int isOut[200000];
int LOOP()
{
    int i;
    int k;
    int count=0;
    for (i=2;i<200000;i++) isOut[i]=0;
    for (i=2;i<200000;i++)
    {
        if (isOut[i]==0)
        {
            count++;
            for (k=i+i;k<200000;k+=i) isOut[k]=1;
        }
    }
    return count;
})",
     R"(
isOut = isOut or {}
local isOut, count = isOut, 0
for i = 2, 199999 do isOut[i] = 0 end
for i = 2, 199999 do
    if isOut[i] == 0 then
        count = count + 1
        for k = i + i, 199999, i do isOut[k] = 1 end
    end
end
return count
)"},
    {"recursion: Fibonacci of 27", R"(
int fib(int n)
{
    if (n<2) return n;
    return fib(n-1)+fib(n-2);
}
int LOOP()
{
    return fib(27);
})",
     R"(
local function fib(n)
    if n < 2 then return n end
    return fib(n - 1) + fib(n - 2)
end
return fib(27)
)"},
    {"vectors: 1,000 particles, 100 steps", R"(
vector place[1000];
vector speed[1000];
vector pull={0,0.5,0};
int LOOP()
{
    int i;
    int step;
    float sum=0;
    for (i=0;i<1000;i++)
    {
        place[i].Init(i,0,0);
        speed[i].Init(0,0,i);
    }
    for (step=0;step<100;step++)
    {
        for (i=0;i<1000;i++)
        {
            speed[i]=speed[i]+pull*0.25;
            place[i]=place[i]+speed[i]*0.25;
            if (place[i].y>100) speed[i].y=-speed[i].y;
        }
    }
    for (i=0;i<1000;i++) sum=sum+place[i].y;
    return sum;
})",
     R"(
local place, speed, pull = {}, {}, {x = 0, y = 0.5, z = 0}
for i = 1, 1000 do
    place[i] = {x = i - 1, y = 0, z = 0}
    speed[i] = {x = 0, y = 0, z = i - 1}
end
for step = 1, 100 do
    for i = 1, 1000 do
        local p, s = place[i], speed[i]
        s.x, s.y, s.z = s.x + pull.x * 0.25, s.y + pull.y * 0.25, s.z + pull.z * 0.25
        p.x, p.y, p.z = p.x + s.x * 0.25, p.y + s.y * 0.25, p.z + s.z * 0.25
        if p.y > 100 then s.y = -s.y end
    end
end
local sum = 0
for i = 1, 1000 do sum = sum + place[i].y end
return math.floor(sum)
)"},
    {"text: shift and turn round 100,000 letters", R"(
char *text;
char *turned;
int LOOP()
{
    int i;
    int c;
    text=malloc(100000);
    turned=malloc(100000);
    for (i=0;i<100000;i++) text[i]='a'+i%26;
    for (i=0;i<100000;i++)
    {
        c=text[i]+3;
        if (c>'z') c=c-26;
        turned[99999-i]=c;
    }
    return turned[0]*1000+turned[99999];
})",
     R"(
local letters = {}
for i = 0, 99999 do letters[i + 1] = string.char(97 + i % 26) end
local text = table.concat(letters)
local turned = {}
for i = 1, 100000 do
    local c = text:byte(i) + 3
    if c > 122 then c = c - 26 end
    turned[100001 - i] = string.char(c)
end
local result = table.concat(turned)
return result:byte(1) * 1000 + result:byte(100000)
)"},
    {"calls of a native function", R"(
int LOOP()
{
    int i;
    int sum=0;
    for (i=0;i<300000;i++) sum=sum+pick(i,3);
    return sum;
})",
     R"(
local pick = pick
local sum = 0
for i = 0, 299999 do sum = sum + pick(i, 3) end
return sum
)"},
};

int32_t pick(int32_t a, int32_t b) { return a & b; }

const ScriptBindings bindings({}, {{"int pick(int a,int b)", [](ScriptCall& call) -> int32_t {
                                        return pick(call[0].intValue, call[1].intValue);
                                    }}});

int luaPick(lua_State* lua) {
    lua_pushinteger(lua,
                    pick(int32_t(luaL_checkinteger(lua, 1)), int32_t(luaL_checkinteger(lua, 2))));
    return 1;
}

[[noreturn]] void fail(const char* what, const char* reason) {
    std::fprintf(stderr, "%s: %s\n", what, reason);
    std::exit(1);
}

const Group scripts("scripts", [] {
    lua_State* const lua = luaL_newstate();
    luaL_openlibs(lua);
    lua_register(lua, "pick", luaPick);
    for (const Pair& pair : pairs) {
        std::string text = "{";
        text.append(pair.ours).append("\n}\n");
        const ScriptBuild build = compileScriptProgram(text, bindings, 1);
        if (!build.program) fail(pair.what, build.scriptMessageList.at(0).c_str());
        if (luaL_loadstring(lua, pair.lua)) fail(pair.what, lua_tostring(lua, -1));

        int64_t ours = 0, theirs = 0;
        compare(
            pair.what, "Lua",
            [&] { ours = runScriptFunction(*build.program, build.program->loopFunction); },
            [&] {
                lua_pushvalue(lua, -1);
                if (lua_pcall(lua, 0, 1, 0)) fail(pair.what, lua_tostring(lua, -1));
                theirs = lua_tointeger(lua, -1);
                lua_pop(lua, 1);
            });
        if (ours != theirs) fail(pair.what, "the results differ");
        lua_pop(lua, 1);
    }
    lua_close(lua);
});

} // namespace
} // namespace korvane::bench
