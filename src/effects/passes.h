// What every kind of output starts from: the passes that the graphics card can run, and their
// programs as instructions.
#pragma once

#include "effects/program_compiler.h"
#include "effects/translator.h"

namespace korvane {

// Those of the first technique that needs no more than the card has. A pass has the statements of
// the one before it where it has none of its own; render states are not handed on.
Result<std::vector<EffectPassSource>> choosePasses(const EffectSource& source, EffectCaps caps);

// `text` is what `source` was read from, for the line of a fault.
Result<std::vector<Instruction>> compileProgram(std::string_view text, const EffectSource& source,
                                                const EffectPassSource& pass, ProgramSide side,
                                                FunctionStyle style = FunctionStyle::expanded);

} // namespace korvane
