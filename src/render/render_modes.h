// The one switchboard of the pipeline. A mode names a group of states, its value one preset of
// the group.
#pragma once

#include "render/render_device.h"

namespace korvane {

enum RenderMode {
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
    displaceOffsetMode = 25,
    horizonOffsetMode = 26,
    quadBatchMode = 27,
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
    // Lighting, specular, quad batch.
    switchOff = 0,
    switchOn = 1,

    // depthMode, beside the comparisons.
    depthOff = 0,
    depthOn = 1,
    depthReadOnly = 17,

    // cullingMode: the faces that are left out.
    cullNone = 0,
    cullClockwise = 4,
    cullCounterClockwise = 5,

    // textureStage0Mode
    stageUntextured = 0,
    stageTextured = 1,

    // blendingMode
    blendOff = 0,
    blendAlpha = 1,
    blendAdditive = 18,
    blendDarken = 49,

    // textureCreationMode: for the textures that are made from then on.
    texturesClamped = 8,
    texturesRepeated = 9,
    texturesWithMips = 15,
    texturesWithoutMips = 16,

    // targetMode, beside mainRenderTarget and firstOffScreenTarget with those after it.
    passStencilOnly = 19, // writes neither colour nor depth
    passOpaque = 20,
    passStencilTested = 21,
    passStencilTestedWithDepth = 57,

    // stencilMode: what drawing does to the stencil, or where it may draw.
    stencilWriteOne = 24,
    stencilWhereZero = 25,
    stencilWhereOne = 26,
    stencilWhereNotZero = 29,

    // partLayerMode
    partsAll = 52,
    partsOpaque = 53,
    partsBlended = 54,

    // partTextureMode: what an environment-mapped part mirrors.
    mirrorBoundTexture = 55,
    mirrorSecondTexture = 56,
};

// Unknown modes and values change nothing.
void setRenderMode(RenderDevice& device, int mode, int value);

} // namespace korvane
