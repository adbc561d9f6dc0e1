// `if` and `else` as assignments: vertex programs have no branches, so both ways are computed and
// one is selected.
#pragma once

#include "effects/effect_source.h"

namespace korvane {

// ifelse.x and ifelse.y are 1 and 0, or 0 and 1: "a=(then)*ifelse.x+(else)*ifelse.y". `place` is
// that of the if in the source.
Result<std::vector<EffectStatement>> compileIfElse(size_t place, std::string_view condition,
                                                   const std::vector<EffectStatement>& thenBlock,
                                                   const std::vector<EffectStatement>& elseBlock);

} // namespace korvane
