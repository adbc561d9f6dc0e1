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

    int pass = 20; // "J": the last value of targetMode; 19 leaves colours as they are

    int partPasses = 1; // "d": 0 opaque parts, 2 mirrors, 3 panes, 5 their bars, 1 and 4 all
    int mirrorBoundTexture = 1;   // "e": 0: environment maps show the second texture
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

    // What is only kept for programs that ask. Some tell of the 3D device, some of render modes.
    int twoSidedStencil = 0; // "A"
    int pixelShaders2 = 0;   // "Pixel Shaders 2.0"
    int effectsRun = 0;      // "T"
    int mipLevelBias = 0;    // "S"
    int depth = 1;           // "Q": the last value of depthMode
    int culling = 0;         // "P": 1 leaves out faces that run counter-clockwise
    int blending = 0;        // "N": 1 additive, 2 by inverted alpha
    int keptE = 1, keptG = 0, keptI = 0, keptL = 1, keptO = 0, keptW = 0, keptZ = 0; // "E" to "Z"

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
