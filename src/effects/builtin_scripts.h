// The looks that the program brings along, as sources of the effect language. The names of their
// MATRIX, VECTOR and TEXTURE defines are the parameters that callers set. Those that light
// bumps, 3, 4 and 7 to 9, read in the colours of the vertices how the texture runs, which
// buildObjectRenderBuffers writes for `withNormal | withSecondTexture`.
#pragma once

#include <array>
#include <string>

namespace korvane {

// The places in builtinEffectScripts().
enum BuiltinEffectScript {
    EFFECT_SCRIPT_SKINNED_PREVIEW = 0,
    EFFECT_SCRIPT_SKINNED_LIT = 1,
    EFFECT_SCRIPT_SKINNED_SHADOW = 2,
    EFFECT_SCRIPT_BUMP = 3,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR = 7,
    EFFECT_SCRIPT_REF = 16,
    EFFECT_SCRIPT_LIGHTMAP = 23,
    builtinEffectScriptCount = 24,

    // --- For programs on the engine. The modeller calls none of these. ---
    // _W and _WEIGHTED are drawn with weights and a palette of ten bones, _S with the light as it
    // is mirrored to the camera. _START is the first light, the others add to what is there.
    EFFECT_SCRIPT_WEIGHTED = 4,
    EFFECT_SCRIPT_TEXONLY_WEIGHTED = 5,
    EFFECT_SCRIPT_SHADOWS_WEIGHTED = 6,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR_W = 8,
    EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S = 9,
    EFFECT_SCRIPT_LIGHTDIR = 10,
    EFFECT_SCRIPT_LIGHTDIR_START = 11,
    EFFECT_SCRIPT_LIGHTDIR_S = 12,
    EFFECT_SCRIPT_LIGHTDIR_START_S = 13,
    EFFECT_SCRIPT_LIGHTDIR_W = 14,
    EFFECT_SCRIPT_LIGHTDIR_START_W = 15,
    EFFECT_SCRIPT_VOID = 17,  // touches nothing
    EFFECT_SCRIPT_WAVES = 18, // red, green and blue of a vertex are the phases that d moves on
    EFFECT_SCRIPT_TEXTUREONLY = 19,
    EFFECT_SCRIPT_TEXTUREONLY_PALETTE = 20, // the same, and takes a palette that it does not use
    EFFECT_SCRIPT_SHADOWS_INSIDE = 21,
    EFFECT_SCRIPT_VEGETAL_SHADOW = 22,
};

using BuiltinEffectScripts = std::array<std::string, builtinEffectScriptCount>;
const BuiltinEffectScripts& builtinEffectScripts();

// Trunk or leaves: opaque, blended, and both again swaying by the matrix DISTORT.
const std::array<std::string, 4>& vegetalEffectScripts();

const std::string& particleEffectScript();

// --- For programs on the engine. The modeller calls none of these. ---

// With half the colour of the vertices.
const std::string& halfParticleEffectScript();

} // namespace korvane
