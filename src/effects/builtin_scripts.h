// The looks that the program brings along, as sources of the effect language. The names of their
// MATRIX, VECTOR and TEXTURE defines are the parameters that callers set.
#pragma once

#include <array>
#include <string>

namespace korvane {

// The places in builtinEffectScripts().
enum BuiltinEffectScript {
    EFFECT_SCRIPT_SKINNED_PREVIEW,
    EFFECT_SCRIPT_SKINNED_LIT,
    EFFECT_SCRIPT_SKINNED_SHADOW,
    EFFECT_SCRIPT_BUMP,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR,
    EFFECT_SCRIPT_REF,
    EFFECT_SCRIPT_LIGHTMAP,
    builtinEffectScriptCount
};

const std::array<std::string, builtinEffectScriptCount>& builtinEffectScripts();

// Trunk or leaves: opaque, blended, and both again swaying by the matrix DISTORT.
const std::array<std::string, 4>& vegetalEffectScripts();

const std::string& particleEffectScript();

} // namespace korvane
