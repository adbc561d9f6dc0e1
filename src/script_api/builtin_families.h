// The rows of `sceneBuiltins`. Each family has a file of its own, and a line in scene_builtins.cpp.
#pragma once

#include <vector>

#include "script/binding_table.h"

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

} // namespace korvane
