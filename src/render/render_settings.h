// The switches of a render device that outlast a reset of the 3D device.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace korvane {

// What a setting reads that nobody has set. Where 0 switches something off, it counts as on.
constexpr int missingSetting = -666;

// Most are 0 or 1. Behind each stands its name for programs that ask by texts.
struct RenderSettings {
    // For the textures that are made from now on.
    int mipChains = 0;                  // "X"
    int clampTextures = 0;              // "Y": they end at their edge
    int maxTextureSize = 256;           // "D"
    int textures32Bit = missingSetting; // "T32": 0 makes them of 16 bits a texel

    int mipFiltering = 1;    // "PC"
    int targetsLikeView = 1; // "M": off-screen pictures are projected like the main one, not square

    int partPasses = 1;           // "d": 0 opaque parts, 1 all, 2 blended parts
    int mirrorBoundTexture = 0;   // "e": 0: environment maps show the second texture
    int environmentTwoLights = 1; // "K": and the ambient colour; else a light at the eye
    int replaceStencilAtEnd = missingSetting; // "Stencil : Replace at End": the last pass marks
    int stencilDepthFail = 0;                 // "U": stencils also count where the depth test fails

    int shadowVolumeMethod = 0;   // "F": 1 counts behind the surfaces, 2 leaves open volumes open
    int skipVolumesBehindEye = 1; // "H"

    // How light pages are drawn; selectBuiltinEffectTechniques has the choices.
    int lightmapTechnique = 0; // "a"
    int lightmapDarkening = 0; // "b"
    int horizonTechnique = 0;  // "c"

    int lightmapLanes = 1;  // "B": 1 to 15, for resetLightmapAtlas
    int lightmapCopies = 1; // "V", and
    int effectShaders = 1; // "R": only kept. Light pages keep their pixels, and effects run, anyway

    std::map<std::string, int, std::less<>> others; // of programs

    friend bool operator==(const RenderSettings&, const RenderSettings&) = default;
};

// --- For programs on the engine. The modeller calls none of these. ---

// By name, where case counts. Null for a setting that is missing.
int* findRenderSetting(RenderSettings& settings, std::string_view name);
int getRenderSettingValue(const RenderSettings& settings, std::string_view name);

// These make a setting that is missing, with the value 0.
int& getRenderSettingRef(RenderSettings& settings, std::string_view name);
void addRenderSetting(RenderSettings& settings, std::string_view name);

} // namespace korvane
