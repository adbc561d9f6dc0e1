// Finds declarations in a function that look as if they set their variable where they stand, as in
// C. Their numbers are set once, when the function begins, and of two with one name the first
// counts.
#pragma once

#include "script/syntax.h"

namespace korvane {

void warnOfLostValues(const ScriptSyntax& syntax, ScriptMessages& messages);

} // namespace korvane
