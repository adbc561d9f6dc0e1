// A script's variables by number. A handle is the number of a local of the calling function, or
// 32768 and the number of a global.
#pragma once

#include <cstdint>
#include <span>

#include "script/script.h"

namespace korvane {

// Of the handle in argument k. One that names no number, text or array is told, and gives None.
ScriptData variableOfHandle(const ScriptCall& call, int k);

// Elements `offset` to `offset` + `count` - 1, as far as the variable has them. A single number is
// itself at any offset.
std::span<ScriptWord> wordsInRange(const ScriptData& variable, int32_t offset, int32_t count);

} // namespace korvane
