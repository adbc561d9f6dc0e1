// The rows of `sceneBuiltins`. Each family has a file of its own, and a line in scene_builtins.cpp.
#pragma once

#include <vector>

#include "script/script.h"

namespace korvane {

struct BuiltinFamily {
    std::vector<BuiltinEntry> functions{};
    std::vector<ScriptConstant> constants{};
};

BuiltinFamily cloneBuiltins();
BuiltinFamily particleBuiltins();
BuiltinFamily physicsBuiltins();

// For a row that only acts: {"int resetClones()", acts<resetClones>}.
template <void (*function)(ScriptCall&)>
int32_t acts(ScriptCall& call) {
    function(call);
    return 0;
}

// The machine looks for Escape once in many calls, which is too seldom for a row that reads a file
// or works through a whole mesh.
template <ScriptIntFunction function>
int32_t slow(ScriptCall& call) {
    const int32_t result = function(call);
    mayScriptContinue(call.program);
    return result;
}

// For the rows that scripts may call but that do nothing.
inline int32_t withoutEffect(ScriptCall&) { return 0; }

BuiltinFamily placementBuiltins();
BuiltinFamily queryBuiltins();
BuiltinFamily inputBuiltins();
BuiltinFamily trackBuiltins();
BuiltinFamily formattedTextBuiltins();
BuiltinFamily textFlowBuiltins();
BuiltinFamily variableBuiltins();
BuiltinFamily fileBuiltins();
BuiltinFamily searchBuiltins();
BuiltinFamily overlayBuiltins();
BuiltinFamily videoBuiltins();
BuiltinFamily soundBuiltins();
BuiltinFamily noteBuiltins();

} // namespace korvane
