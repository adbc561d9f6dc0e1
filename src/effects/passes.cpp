#include "effects/passes.h"

#include <algorithm>

namespace korvane {

Result<std::vector<EffectPassSource>> choosePasses(const EffectSource& source, EffectCaps caps) {
    const uint32_t met = (caps.capsPixelShader14 * REQUIRES_SHADERS) |
                         (caps.capsMultiTexture * REQUIRES_MULTITEXTURE) |
                         (caps.capsDot3 * REQUIRES_DOT3);
    const auto& all = source.techniques;
    const auto technique = std::find_if(
        all.begin(), all.end(), [&](const auto& each) { return (each.requirements & ~met) == 0; });
    if (technique == all.end())
        return refused("the effect has no technique that the graphics card can run");

    std::vector<EffectPassSource> passes = technique->passes;
    for (size_t pass = 1; pass < passes.size(); ++pass)
        for (size_t i = 0; i < effectSectionCount; ++i)
            if (!passes[pass].sections[i]) passes[pass].sections[i] = passes[pass - 1].sections[i];
    return passes;
}

Result<std::vector<Instruction>> compileProgram(std::string_view text, const EffectSource& source,
                                                const EffectPassSource& pass, ProgramSide side,
                                                FunctionStyle style) {
    ProgramCompiler program(source, side, style);
    for (int i = 0; i < effectSectionCount; ++i) {
        if ((i == shaderSection) != (side == ProgramSide::pixel) || !pass.sections[i]) continue;
        if (const auto fault = program.compileEffectSection(*pass.sections[i]))
            return refusedAt(text, fault->place, fault->reason);
    }
    return program.instructions();
}

} // namespace korvane
