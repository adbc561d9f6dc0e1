// Any bytes as a script, compiled and run. Its built-ins reach for variables by number, as those
// of scenes do.
#include <cstring>

#include "script/script.h"

using namespace korvane;

static int32_t fill(ScriptCall& call) {
    const int function = call[0].intValue % 2 ? scriptGlobals : call.scriptCurrentFunction;
    const ScriptData data = getScriptVariable(call.program, function, call[0].intValue / 2);
    for (uint32_t k = 0; k < data.count; k++) data.words[k].i = call[1].intValue;
    if (data.text) *data.text = call[2].string;
    return int32_t(data.count);
}

static int32_t again(ScriptCall& call) {
    return runScriptFunction(call.program, findScriptFunctionIndex(call.program, call[0].string));
}

// What the programs that serve as seeds call.
static int32_t letter(ScriptCall& call) { return call[0].intValue % 123; }
static int32_t say(ScriptCall& call) { return int32_t(std::strlen(call[0].string)); }

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static int32_t speed = 1;
    static const ScriptBindings bindings({{"PI", 3.1415927f}, {"SPEED", &speed, 1, 500}},
                                         {{"int fill(int variable,int value,char *text)", fill},
                                          {"int again(char *name)", again},
                                          {"int letter(int n)", letter},
                                          {"int say(char *text)", say},
                                          {"int show(float value)", letter},
                                          {"int showInt(int value)", letter}});
    scriptHost.mayContinue = [] { return false; };

    const std::string_view text(reinterpret_cast<const char*>(data), size);
    const ScriptBuild build = compileScriptProgram(text, bindings);
    if (!build.program) return 0;
    for (const int function : {build.program->openFunction, build.program->loopFunction,
                               build.program->loopFunction, build.program->closeFunction})
        runScriptFunction(*build.program, function);
    return 0;
}
