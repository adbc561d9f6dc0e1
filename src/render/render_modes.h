// The one switchboard of the pipeline. A mode names a group of states, a preset one choice in it:
//
//     setRenderMode(device, blendAdditive);
//     setRenderMode(device, slopeDepthBias(2));
#pragma once

#include "render/render_device.h"

namespace korvane {

enum RenderMode : int {
    depthMode = 1,
    cullingMode = 4,
    textureStage0Mode = 5,
    blendingMode = 6,
    textureCreationMode = 7,
    offScreenTargetsMode = 8, // the last of them, for the next initRenderDevice
    targetMode = 9,
    lightingMode = 10,
    slopeDepthBiasMode = 11, // steps towards the eye
    stencilMode = 12,
    specularMode = 15,
    partLayerMode = 18,
    partTextureMode = 19,
    bumpOffsetMode = 20,
    alphaTestMode = 21, // modeOn, modeOff, a comparison, or the reference up to 255
    shadowVolumeMode = 24,
    displaceOffsetMode = 25,
    horizonOffsetMode = 26,
    quadBatchMode = 27,

    // For programs on the engine; the modeller leaves these as they are.
    ditherMode = 13,
    textureStage1Mode = 14,
    environmentMode = 16,
    keptEMode = 17,
    effectShaderMode = 22,
    effectTechniqueMode = 23,
    keptLMode = 28, // only keeps a setting, as keptEMode and keptIMode do
    lightmapCopyMode = 29,
    stencilReplaceMode = 30,
    clippingMode = 31,
    smoothLineMode = 32,
    keptIMode = 33,
    filterMode = 34,
    lightmapLaneMode = 35, // 1 to 15
    mipFilterMode = 36,    // modeOn or modeOff
};

// Values that mean the same in every mode that takes them.
enum RenderModeValue {
    modeLess = 256,
    modeGreater,
    modeAlways,
    modeLessEqual,
    modeGreaterEqual,
    modeEqual,
    modeNotEqual,
    modeNever,
    modeOn,
    modeOff
};

// The numbers of the values repeat from one mode to the next, so a preset carries its mode.
struct RenderPreset {
    RenderMode mode;
    int value;
    friend bool operator==(const RenderPreset&, const RenderPreset&) = default;
};

constexpr RenderPreset depthOff{depthMode, 0};
constexpr RenderPreset depthOn{depthMode, 1};
constexpr RenderPreset depthReadOnly{depthMode, 17};
constexpr RenderPreset depthLess{depthMode, modeLess};
constexpr RenderPreset depthGreater{depthMode, modeGreater};
constexpr RenderPreset depthAlways{depthMode, modeAlways};
constexpr RenderPreset depthLessEqual{depthMode, modeLessEqual};

// The faces that are left out.
constexpr RenderPreset cullNone{cullingMode, 0};
constexpr RenderPreset cullClockwise{cullingMode, 4};
constexpr RenderPreset cullCounterClockwise{cullingMode, 5};

constexpr RenderPreset stageUntextured{textureStage0Mode, 0};
constexpr RenderPreset stageTextured{textureStage0Mode, 1};

constexpr RenderPreset blendOff{blendingMode, 0};
constexpr RenderPreset blendAlpha{blendingMode, 1};
constexpr RenderPreset blendAdditive{blendingMode, 18};
constexpr RenderPreset blendDarken{blendingMode, 49};

// For the textures that are made from then on.
constexpr RenderPreset texturesClamped{textureCreationMode, 8};
constexpr RenderPreset texturesRepeated{textureCreationMode, 9};
constexpr RenderPreset texturesWithMips{textureCreationMode, 15};
constexpr RenderPreset texturesWithoutMips{textureCreationMode, 16};

constexpr RenderPreset offScreenTargetsUpTo(int last) { return {offScreenTargetsMode, last}; }

constexpr RenderPreset toTarget(int target) { return {targetMode, target}; }
constexpr RenderPreset passStencilOnly{targetMode, 19}; // writes neither colour nor depth
constexpr RenderPreset passOpaque{targetMode, 20};
constexpr RenderPreset passStencilTested{targetMode, 21};
constexpr RenderPreset passDepthOnly{targetMode, 35};
constexpr RenderPreset passStencilTestedWithDepth{targetMode, 57};

constexpr RenderPreset lightingOff{lightingMode, 0};
constexpr RenderPreset lightingOn{lightingMode, 1};
constexpr RenderPreset specularOff{specularMode, 0};
constexpr RenderPreset specularOn{specularMode, 1};

constexpr RenderPreset slopeDepthBias(int steps) { return {slopeDepthBiasMode, steps}; }

// What drawing does to the stencil, or where it may draw.
constexpr RenderPreset stencilWriteOne{stencilMode, 24};
constexpr RenderPreset stencilWhereZero{stencilMode, 25};
constexpr RenderPreset stencilWhereOne{stencilMode, 26};
constexpr RenderPreset stencilWhereNotZero{stencilMode, 29};

// Shadow volumes are counted before the surfaces, also those of objects behind the eye.
constexpr RenderPreset volumesBefore{shadowVolumeMode, 73};
constexpr RenderPreset volumesKeepBehindEye{shadowVolumeMode, 80};

// What is drawn later shows through blended parts, except where their texture is solid, like the
// bars of a fence. As mirrors they hide it.
constexpr RenderPreset partsAll{partLayerMode, 52};
constexpr RenderPreset partsOpaque{partLayerMode, 53};
constexpr RenderPreset partsAsMirrors{partLayerMode, 54};
constexpr RenderPreset partsAsPanes{partLayerMode, 55};
constexpr RenderPreset partsAllWithMirrors{partLayerMode, 56};
// Only where their texture is solid, and only their depth. Panes leave none themselves.
constexpr RenderPreset partsAsBars{partLayerMode, 57};

// What an environment-mapped part mirrors.
constexpr RenderPreset mirrorBoundTexture{partTextureMode, 55};
constexpr RenderPreset mirrorSecondTexture{partTextureMode, 56};

// Where the maps of texture 0 stand in the device's table of textures.
constexpr RenderPreset bumpMapsFrom(int slot) { return {bumpOffsetMode, slot}; }
constexpr RenderPreset displacementMapsFrom(int slot) { return {displaceOffsetMode, slot}; }
constexpr RenderPreset horizonMapsFrom(int slot) { return {horizonOffsetMode, slot}; }

constexpr RenderPreset alphaTestOn{alphaTestMode, modeOn};
constexpr RenderPreset alphaTestOff{alphaTestMode, modeOff};
constexpr RenderPreset alphaTestGreater{alphaTestMode, modeGreater};
constexpr RenderPreset alphaTestReference(int alpha) { return {alphaTestMode, alpha}; }

constexpr RenderPreset quadBatchClosed{quadBatchMode, 0};
constexpr RenderPreset quadBatchOpen{quadBatchMode, 1};

// The same by plain numbers, for scripts and programs that keep them. Unknown ones change nothing.
void setRenderMode(RenderDevice& device, int mode, int value);

inline void setRenderMode(RenderDevice& device, RenderPreset preset) {
    setRenderMode(device, preset.mode, preset.value);
}

// --- For programs on the engine. The modeller calls none of these. ---

constexpr RenderPreset depthDefaultTest{depthMode, 266}; // as depthLessEqual

constexpr RenderPreset stageModulate{textureStage0Mode, 6};
constexpr RenderPreset stageAdd{textureStage0Mode, 81};
constexpr RenderPreset coordinatesGoRound{textureStage0Mode, 82}; // the shorter way, also over 1
constexpr RenderPreset coordinatesGoStraight{textureStage0Mode, 83};

// The second texture, of containers with two.
constexpr RenderPreset stage1Off{textureStage1Mode, 0};
constexpr RenderPreset stage1Textured{textureStage1Mode, 1};
constexpr RenderPreset stage1Modulate{textureStage1Mode, 6};
constexpr RenderPreset stage1Add{textureStage1Mode, 81};

constexpr RenderPreset blendInvertedAlpha{blendingMode, 58};

constexpr RenderPreset offScreenTargetsNone{offScreenTargetsMode, 0};
constexpr RenderPreset offScreenTargetsOne{offScreenTargetsMode, 1};
constexpr RenderPreset targetsLikeView{offScreenTargetsMode, 36}; // how they are projected
constexpr RenderPreset targetsSquare{offScreenTargetsMode, 37};

constexpr RenderPreset toFirstOffScreenTarget{targetMode, 14};
constexpr RenderPreset passStencilDepthFail{targetMode, 34}; // as passStencilOnly, and marks behind
                                                             // the surfaces too

// The counting ones follow the last pass preset in what they do behind surfaces.
constexpr RenderPreset stencilIncrement{stencilMode, 22};
constexpr RenderPreset stencilDecrement{stencilMode, 23};
constexpr RenderPreset stencilWhereNotOne{stencilMode, 28};
constexpr RenderPreset stencilWhereAtLeastOne{stencilMode, 30};
constexpr RenderPreset stencilWhereAtMostOne{stencilMode, 31};
constexpr RenderPreset stencilIncrementClamped{stencilMode, 32};
constexpr RenderPreset stencilDecrementClamped{stencilMode, 33};
constexpr RenderPreset stencilWriteZero{stencilMode, 65};
constexpr RenderPreset stencilInvert{stencilMode, 74}; // 0 where it is set, else it counts
constexpr RenderPreset stencilClearWhereSet{stencilMode, 75};
constexpr RenderPreset stencilWriteWhereZero{stencilMode, 76};
constexpr RenderPreset stencilEverywhere{stencilMode, modeAlways};
constexpr RenderPreset stencilWrite(int value) { return {stencilMode, 1000 + value}; }
constexpr RenderPreset stencilWhere(int value) { return {stencilMode, 2000 + value}; } // not 0

constexpr RenderPreset specularOnly{specularMode, 54}; // highlights on a black material

constexpr RenderPreset environmentOneLight{environmentMode, 50};
constexpr RenderPreset environmentTwoLights{environmentMode, 51};

constexpr RenderPreset effectShadersOff{effectShaderMode, 0}; // for the next initRenderDevice
constexpr RenderPreset effectShadersOn{effectShaderMode, 1};

constexpr RenderPreset lightmapsDarken{effectTechniqueMode, 59}; // near a container's three lights
constexpr RenderPreset lightmapsDoNotDarken{effectTechniqueMode, 62};
constexpr RenderPreset lightmapsFlat{effectTechniqueMode, 60};
constexpr RenderPreset lightmapsBumped{effectTechniqueMode, 61};
constexpr RenderPreset lightmapsFlatToo{effectTechniqueMode, 70};
constexpr RenderPreset horizonsFirst{effectTechniqueMode, 0x1c00}; // the first that can be drawn
constexpr RenderPreset horizonsFirstToo{effectTechniqueMode, 0x3c00};
constexpr RenderPreset horizonsFiltered{effectTechniqueMode, 0x0c00}; // bumps with mip levels
constexpr RenderPreset horizonsWithoutShadows{effectTechniqueMode, 0x0400};
constexpr RenderPreset horizonsWithoutShadowsToo{effectTechniqueMode, 0x4000};

constexpr RenderPreset volumesBehind{shadowVolumeMode, 63};    // counted behind the surfaces
constexpr RenderPreset volumesUnclamped{shadowVolumeMode, 64}; // before them, open at the eye
constexpr RenderPreset volumesSkipBehindEye{shadowVolumeMode, 79};

constexpr RenderPreset lightmapsCopied{lightmapCopyMode, 71};
constexpr RenderPreset lightmapsNotCopied{lightmapCopyMode, 72};

constexpr RenderPreset stencilReplaceOff{stencilReplaceMode, 0}; // effects leave what passes do
constexpr RenderPreset stencilReplaceOn{stencilReplaceMode, 1};  // their last pass marks

constexpr RenderPreset ditherOff{ditherMode, 0};
constexpr RenderPreset ditherOn{ditherMode, 1};
constexpr RenderPreset clippingOff{clippingMode, 0}; // at the near and the far plane
constexpr RenderPreset clippingOn{clippingMode, 1};
constexpr RenderPreset smoothLinesOff{smoothLineMode, 0};
constexpr RenderPreset smoothLinesOn{smoothLineMode, 1}; // together with blendAlpha

constexpr RenderPreset filterStage0Linear{filterMode, 84};
constexpr RenderPreset filterStage1Linear{filterMode, 85};
constexpr RenderPreset filterStage0None{filterMode, 86};
constexpr RenderPreset filterStage1None{filterMode, 87};

constexpr RenderPreset lightmapLanes(int count) { return {lightmapLaneMode, count}; }

constexpr RenderPreset mipFilterOn{mipFilterMode, modeOn};
constexpr RenderPreset mipFilterOff{mipFilterMode, modeOff};

} // namespace korvane
