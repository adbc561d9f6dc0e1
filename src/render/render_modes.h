// The one switchboard of the pipeline. A mode names a group of states, its value one preset of
// the group. Scripts of scenes use the same numbers.
#pragma once

#include "render/render_device.h"

namespace korvane {

enum RenderMode {
    depthMode = 1,
    cullingMode = 4,
    textureStage0Mode = 5,
    blendingMode = 6,
    textureCreationMode = 7,
    offScreenTargetsMode = 8, // for the next initRenderDevice
    targetMode = 9,
    lightingMode = 10,
    slopeDepthBiasMode = 11, // steps towards the eye
    stencilMode = 12,
    ditherMode = 13,
    textureStage1Mode = 14,
    specularMode = 15,
    environmentMode = 16,
    partLayerMode = 18,
    partTextureMode = 19,
    bumpOffsetMode = 20,
    alphaTestMode = 21, // modeOn, modeOff, a comparison, or the reference up to 255
    effectShaderMode = 22,
    effectTechniqueMode = 23,
    shadowVolumeMode = 24,
    displaceOffsetMode = 25,
    horizonOffsetMode = 26,
    quadBatchMode = 27,
    lightmapCopyMode = 29,
    stencilReplaceMode = 30,
    filterMode = 34,
    lightmapLaneMode = 35,
    mipFilterMode = 36,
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

// The presets, by the modes that take them. Numbers repeat from one mode to the next.
enum RenderPreset {
    // Lighting, specular, dither, quad batch, off-screen targets, effect shaders, stencil replace.
    switchOff = 0,
    switchOn = 1,
    specularOnly = 54, // highlights on a black material

    // depthMode, beside the comparisons.
    depthOff = 0,
    depthOn = 1,
    depthReadOnly = 17,
    depthDefaultTest = 266,

    // cullingMode: the faces that are left out.
    cullNone = 0,
    cullClockwise = 4,
    cullCounterClockwise = 5,

    // textureStage0Mode, textureStage1Mode
    stageUntextured = 0,
    stageTextured = 1,
    stageModulate = 6,
    stageAdd = 81,

    // blendingMode
    blendOff = 0,
    blendAlpha = 1,
    blendAdditive = 18,
    blendDarken = 49,
    blendInvertedAlpha = 58,

    // textureCreationMode: for the textures that are made from then on.
    texturesClamped = 8,
    texturesRepeated = 9,
    texturesWithMips = 15,
    texturesWithoutMips = 16,

    // offScreenTargetsMode, beside the number of the last target: how they are projected.
    targetsLikeView = 36,
    targetsSquare = 37,

    // targetMode, beside mainRenderTarget and firstOffScreenTarget with those after it.
    anyOffScreenTarget = 14, // the first
    passStencilOnly = 19,    // writes neither colour nor depth
    passOpaque = 20,
    passStencilTested = 21,
    passStencilDepthFail = 34, // as passStencilOnly, and counts behind the surfaces too
    passDepthOnly = 35,
    passStencilTestedWithDepth = 57,

    // stencilMode: what drawing does to the stencil, or where it may draw.
    stencilIncrement = 22,
    stencilDecrement = 23,
    stencilWriteOne = 24,
    stencilWhereZero = 25,
    stencilWhereOne = 26,
    stencilWhereNotOne = 28,
    stencilWhereNotZero = 29,
    stencilWhereAtLeastOne = 30,
    stencilWhereAtMostOne = 31,
    stencilIncrementClamped = 32,
    stencilDecrementClamped = 33,
    stencilWriteZero = 65,
    stencilInvert = 74,
    stencilClearWhereSet = 75,
    stencilWriteWhereZero = 76,
    stencilWriteBase = 1000,      // plus the value to write
    stencilWhereEqualBase = 2000, // plus the value to look for, 1 or more

    // environmentMode
    environmentOneLight = 50,
    environmentWithTwoLights = 51,

    // partLayerMode
    partsAll = 52,
    partsOpaque = 53,
    partsBlended = 54,

    // partTextureMode: what an environment-mapped part mirrors.
    mirrorBoundTexture = 55,
    mirrorSecondTexture = 56,

    // effectTechniqueMode
    lightmapsDarken = 59,
    lightmapsFlat = 60,
    lightmapsBumped = 61,
    lightmapsDoNotDarken = 62,
    lightmapsFlatToo = 70,

    // shadowVolumeMode: volumes are counted before the surfaces, or behind them.
    volumesBehind = 63,
    volumesUnclamped = 64, // before them, with walls that pass the near plane
    volumesBefore = 73,
    volumesSkipBehindEye = 79,
    volumesKeepBehindEye = 80,

    // lightmapCopyMode
    lightmapsCopied = 71,
    lightmapsNotCopied = 72,

    // filterMode
    filterStage0Linear = 84,
    filterStage1Linear = 85,
    filterStage0None = 86,
    filterStage1None = 87,
};

// Unknown modes and values change nothing.
void setRenderMode(RenderDevice& device, int mode, int value);

} // namespace korvane
