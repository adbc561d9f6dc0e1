// The looks that the program brings along, as sources of the effect language. The names of their
// MATRIX, VECTOR and TEXTURE defines are the parameters that callers set.
#pragma once

#include <array>
#include <string>

namespace korvane {

// The places in builtinEffectScripts(). _W is drawn with weights and a palette, _S with the light
// reflected towards the camera, _START is the first light, which does not add to others.
enum BuiltinEffectScript {
    EFFECT_SCRIPT_SKINNED_PREVIEW,
    EFFECT_SCRIPT_SKINNED_LIT,
    EFFECT_SCRIPT_SKINNED_SHADOW,
    EFFECT_SCRIPT_BUMP,
    EFFECT_SCRIPT_WEIGHTED,
    EFFECT_SCRIPT_TEXONLY_WEIGHTED,
    EFFECT_SCRIPT_SHADOWS_WEIGHTED,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR_W,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S,
    EFFECT_SCRIPT_LIGHTDIR,
    EFFECT_SCRIPT_LIGHTDIR_START,
    EFFECT_SCRIPT_LIGHTDIR_S,
    EFFECT_SCRIPT_LIGHTDIR_START_S,
    EFFECT_SCRIPT_LIGHTDIR_W,
    EFFECT_SCRIPT_LIGHTDIR_START_W,
    EFFECT_SCRIPT_REF,
    EFFECT_SCRIPT_VOID,
    EFFECT_SCRIPT_WAVES,
    EFFECT_SCRIPT_TEXTUREONLY,
    EFFECT_SCRIPT_TEXTUREONLY_PALETTE,
    EFFECT_SCRIPT_SHADOWS_INSIDE,
    EFFECT_SCRIPT_VEGETAL_SHADOW,
    EFFECT_SCRIPT_LIGHTMAP,
    builtinEffectScriptCount
};

const std::array<std::string, builtinEffectScriptCount>& builtinEffectScripts();

// Trunk or leaves: opaque, blended, and both again swaying by the matrix DISTORT.
const std::array<std::string, 4>& vegetalEffectScripts();

// Particles with their own colour, and with half of it.
const std::array<std::string, 2>& particleEffectScripts();

} // namespace korvane
