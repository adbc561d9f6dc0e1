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

} // namespace korvane
