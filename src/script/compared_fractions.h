// Finds "==" and "!=" beside numbers that hold fractions: they compare whole parts alone.
#pragma once

#include "script/syntax.h"

namespace korvane {

void warnOfComparedFractions(const ScriptSyntax& syntax, const ScriptBindings& bindings,
                             ScriptMessages& messages);

} // namespace korvane
