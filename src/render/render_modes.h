// The one switchboard of the pipeline. A mode names a group of states, its value one preset of
// the group. Scripts of scenes use the same numbers.
#pragma once

#include "render/render_device.h"

namespace korvane {

enum RenderMode {
    depthMode = 1,            // off 0, on 1, test without writing 17, or a comparison
    cullingMode = 4,          // none 0, clockwise faces 4, counter-clockwise faces 5
    textureStage0Mode = 5,    // no texture 0, plain 1, times 6, plus 81
    blendingMode = 6,         // off 0, alpha 1, additive 18, darkening 49, inverted alpha 58
    textureCreationMode = 7,  // for new textures: clamped 8, repeated 9, mip levels 15, none 16
    offScreenTargetsMode = 8, // for the next initRenderDevice
    targetMode = 9,           // target 13 or 38 to 47, or the preset of a pass
    lightingMode = 10,
    slopeDepthBiasMode = 11, // steps towards the eye
    stencilMode = 12,
    ditherMode = 13,
    textureStage1Mode = 14,
    specularMode = 15,
    environmentMode = 16,
    partLayerMode = 18, // opaque parts 53, all 52, blended parts 54
    partTextureMode = 19,
    bumpOffsetMode = 20,
    alphaTestMode = 21, // on 264, off 265, a comparison, or the reference up to 255
    effectShaderMode = 22,
    effectTechniqueMode = 23,
    shadowVolumeMode = 24,
    displaceOffsetMode = 25,
    horizonOffsetMode = 26,
    quadBatchMode = 27, // open 1, close 0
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

// Unknown modes and values change nothing.
void setRenderMode(RenderDevice& device, int mode, int value);

} // namespace korvane
