// The functions of the effect language, each a few instructions.
#pragma once

#include "effects/program_compiler.h"

namespace korvane {

struct EffectFunction {
    enum Sides { both, vertexOnly, pixelOnly };
    // Where an argument that has to be computed first goes. Named ones must be plain operands.
    enum Arguments { inScratch, inTarget, named };

    std::string_view name;
    size_t argumentCount;
    Sides sides;
    Arguments arguments;
    // Gives the operand that holds the value.
    EffectOperand (*write)(ProgramCompiler&, const EffectOperand& target,
                           const std::vector<EffectOperand>&);
    std::string_view whole = {}; // the one instruction that processors of our own have for it
};

// Whatever begins with "dot" and is no other function is dot. Null for none.
const EffectFunction* findEffectFunction(std::string_view name);

} // namespace korvane
