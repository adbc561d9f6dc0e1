#pragma once

#include "script/binding_table.h"

namespace korvane {

// "int rand(int range)", which mesh scripts have too.
int32_t scriptRand(ScriptCall& call);

} // namespace korvane
