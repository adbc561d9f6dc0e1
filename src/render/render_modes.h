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

constexpr RenderPreset partsAll{partLayerMode, 52};
constexpr RenderPreset partsOpaque{partLayerMode, 53};
constexpr RenderPreset partsBlended{partLayerMode, 54};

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

} // namespace korvane
