// The effect language: start-up translates these texts before the first picture.
#include "compare.h"
#include "effects/builtin_scripts.h"
#include "effects/translator.h"

namespace korvane::bench {
namespace {

const Group effects("effects", [] {
    int run = 0;
    measure("translate the 12 looks of the modeller", [&] {
        // Known texts are not translated again, so that each run needs its own.
        const std::string ending = "[RUN" + std::to_string(run++) + "]";
        const auto translate = [&](const auto& scripts) {
            for (const std::string& script : scripts)
                keep(parseEffectSource(script + ending, {true, true, true}));
        };
        const auto& scripts = builtinEffectScripts();
        translate(std::array{scripts[EFFECT_SCRIPT_SKINNED_PREVIEW],
                             scripts[EFFECT_SCRIPT_SKINNED_LIT],
                             scripts[EFFECT_SCRIPT_SKINNED_SHADOW], scripts[EFFECT_SCRIPT_BUMP],
                             scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR], scripts[EFFECT_SCRIPT_REF],
                             scripts[EFFECT_SCRIPT_LIGHTMAP]});
        translate(vegetalEffectScripts());
        translate(std::array{particleEffectScript()});
    });
});

} // namespace
} // namespace korvane::bench
