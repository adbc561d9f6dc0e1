#include "render/render_modes.h"

#include <algorithm>
#include <bit>

#include "render/builtin_effects.h"
#include "render/primitives.h"
#include "render/render_targets.h"

namespace korvane {
namespace {

struct Change {
    enum Target : uint8_t { nothing, device, stage0, stage1, sampler0, sampler1, setting } target;
    uint8_t state;
    uint32_t value;
};
constexpr Change set(RenderState state, uint32_t value) {
    return {Change::device, static_cast<uint8_t>(state), value};
}
constexpr Change set(RenderSetting setting, uint32_t value) {
    return {Change::setting, static_cast<uint8_t>(setting), value};
}
constexpr Change stage(int number, TextureStageState state, uint32_t value) {
    return {number ? Change::stage1 : Change::stage0, static_cast<uint8_t>(state), value};
}
constexpr Change sampler(int number, SamplerState state, uint32_t value) {
    return {number ? Change::sampler1 : Change::sampler0, static_cast<uint8_t>(state), value};
}

struct Preset {
    int mode, value;
    std::array<Change, 11> changes;
};

using S = RenderSetting;

// By mode and value. Modes that compute with their value are in setRenderMode. Bare
// numbers only store a setting that nothing reads.
constexpr Preset presets[]{
    {depthMode, depthOff, {set(RS_ZENABLE, 0), set(RS_ZWRITEENABLE, 0)}},
    {depthMode, depthOn, {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1)}},
    {depthMode, depthReadOnly, {set(RS_ZWRITEENABLE, 0)}},
    {depthMode, modeOn, {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1)}},
    {depthMode, modeOff, {set(RS_ZENABLE, 0), set(RS_ZWRITEENABLE, 0)}},
    {depthMode, depthDefaultTest, {set(RS_ZFUNC, CMP_LESSEQUAL)}},

    {cullingMode, cullNone, {set(RS_CULLMODE, CULL_NONE)}},
    {cullingMode, cullClockwise, {set(S::P, 0), set(RS_CULLMODE, CULL_CW)}},
    {cullingMode, cullCounterClockwise, {set(S::P, 1), set(RS_CULLMODE, CULL_CCW)}},

    {textureStage0Mode,
     stageUntextured,
     {stage(0, TSS_COLOROP, TOP_MODULATE), stage(0, TSS_ALPHAOP, TOP_MODULATE)}},
    {textureStage0Mode,
     stageTextured,
     {stage(0, TSS_COLORARG1, TA_TEXTURE), stage(0, TSS_COLORARG2, TA_DIFFUSE),
      stage(0, TSS_ALPHAARG1, TA_TEXTURE), stage(0, TSS_ALPHAARG2, TA_DIFFUSE),
      stage(0, TSS_COLOROP, TOP_MODULATE), stage(0, TSS_ALPHAOP, TOP_MODULATE)}},
    {textureStage0Mode,
     stageModulate,
     {stage(0, TSS_COLOROP, TOP_MODULATE), stage(0, TSS_COLORARG1, TA_TEXTURE),
      stage(0, TSS_COLORARG2, TA_DIFFUSE), stage(0, TSS_ALPHAARG1, TA_TEXTURE),
      stage(0, TSS_ALPHAARG2, TA_DIFFUSE)}},
    {textureStage0Mode,
     stageAdd,
     {stage(0, TSS_COLOROP, TOP_ADD), stage(0, TSS_COLORARG1, TA_TEXTURE),
      stage(0, TSS_COLORARG2, TA_DIFFUSE), stage(0, TSS_ALPHAARG1, TA_TEXTURE),
      stage(0, TSS_ALPHAARG2, TA_DIFFUSE)}},

    {blendingMode, blendOff, {set(RS_ALPHABLENDENABLE, 0), set(S::N, 0)}},
    {blendingMode,
     blendAlpha,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA),
      set(RS_DESTBLEND, BLEND_INVSRCALPHA), set(S::N, 0)}},
    {blendingMode,
     blendAdditive,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA), set(RS_DESTBLEND, BLEND_ONE),
      set(S::N, 1)}},
    {blendingMode,
     blendDarken,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_DESTCOLOR),
      set(RS_DESTBLEND, BLEND_ZERO)}},
    {blendingMode,
     blendInvertedAlpha,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_INVSRCALPHA),
      set(RS_DESTBLEND, BLEND_SRCALPHA), set(S::N, 2)}},

    {textureCreationMode, texturesClamped, {set(S::clampTextures, 1)}},
    {textureCreationMode, texturesRepeated, {set(S::clampTextures, 0)}},
    {textureCreationMode, 11, {set(S::Z, 1)}},
    {textureCreationMode, 12, {set(S::Z, 0)}},
    {textureCreationMode, texturesWithMips, {set(S::mipChains, 1)}},
    {textureCreationMode, texturesWithoutMips, {set(S::mipChains, 0)}},
    {textureCreationMode, 66, {set(S::W, 0)}},
    {textureCreationMode, 67, {set(S::W, 1)}},

    {offScreenTargetsMode, targetsLikeView, {set(S::targetAspect, 1)}},
    {offScreenTargetsMode, targetsSquare, {set(S::targetAspect, 0)}},

    {targetMode,
     passStencilOnly,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_ZERO), set(RS_DESTBLEND, BLEND_ONE),
      set(RS_STENCILFUNC, CMP_ALWAYS), set(RS_STENCILZFAIL, STENCILOP_KEEP),
      set(RS_STENCILFAIL, STENCILOP_KEEP), set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0),
      set(RS_STENCILENABLE, 1), set(RS_SHADEMODE, SHADE_FLAT), set(S::stencilDepthFail, 0)}},
    {targetMode,
     passOpaque,
     {set(RS_SRCBLEND, BLEND_ONE), set(RS_DESTBLEND, BLEND_ZERO), set(RS_ZENABLE, 1),
      set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 0), set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {targetMode,
     passStencilTested,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {targetMode,
     passStencilDepthFail,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_ZERO), set(RS_DESTBLEND, BLEND_ONE),
      set(RS_STENCILFUNC, CMP_ALWAYS), set(RS_STENCILZFAIL, STENCILOP_REPLACE),
      set(RS_STENCILFAIL, STENCILOP_KEEP), set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0),
      set(RS_STENCILENABLE, 1), set(RS_SHADEMODE, SHADE_FLAT), set(S::stencilDepthFail, 1)}},
    {targetMode,
     passDepthOnly,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_ZERO), set(RS_DESTBLEND, BLEND_ONE),
      set(RS_ZWRITEENABLE, 1)}},
    {targetMode,
     passStencilTestedWithDepth,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},

    {textureStage1Mode,
     stageUntextured,
     {stage(1, TSS_COLOROP, TOP_DISABLE), stage(1, TSS_ALPHAOP, TOP_DISABLE)}},
    {textureStage1Mode,
     stageTextured,
     {stage(1, TSS_COLORARG1, TA_TEXTURE), stage(1, TSS_COLORARG2, TA_CURRENT)}},
    {textureStage1Mode, stageModulate, {stage(1, TSS_COLOROP, TOP_MODULATE)}},
    {textureStage1Mode, stageAdd, {stage(1, TSS_COLOROP, TOP_ADD)}},

    {environmentMode, environmentOneLight, {set(S::environmentTwoLights, 0)}},
    {environmentMode, environmentWithTwoLights, {set(S::environmentTwoLights, 1)}},
    {17, 52, {set(S::E, 1)}},
    {17, 53, {set(S::E, 0)}},
    {partLayerMode, partsAll, {set(S::blendPasses, 1)}},
    {partLayerMode, partsOpaque, {set(S::blendPasses, 0)}},
    {partLayerMode, partsBlended, {set(S::blendPasses, 2)}},
    {effectShaderMode, switchOff, {set(S::effectShaders, 0)}},
    {effectShaderMode, switchOn, {set(S::effectShaders, 1)}},
    {shadowVolumeMode, volumesBehind, {set(S::shadowVolumeMethod, 1)}},
    {shadowVolumeMode, volumesUnclamped, {set(S::shadowVolumeMethod, 2)}},
    {shadowVolumeMode, volumesBefore, {set(S::shadowVolumeMethod, 0)}},
    {shadowVolumeMode, volumesSkipBehindEye, {set(S::skipVolumesBehindNearPlane, 1)}},
    {shadowVolumeMode, volumesKeepBehindEye, {set(S::skipVolumesBehindNearPlane, 0)}},
    {28, 68, {set(S::L, 1)}},
    {28, 69, {set(S::L, 0)}},
    {28, 73, {set(S::L, 2)}},
    {28, 74, {set(S::L, 3)}},
    {lightmapCopyMode, lightmapsCopied, {set(S::V, 1)}},
    {lightmapCopyMode, lightmapsNotCopied, {set(S::V, 0)}},
    {stencilReplaceMode, switchOff, {set(S::replaceStencilAtEnd, 0)}},
    {stencilReplaceMode, switchOn, {set(S::replaceStencilAtEnd, 1)}},
    {33, 77, {set(S::I, 1)}},
    {33, 78, {set(S::I, 0)}},
    {filterMode,
     filterStage0Linear,
     {sampler(0, SAMP_MIPFILTER, TEXF_NONE), sampler(0, SAMP_MAGFILTER, TEXF_LINEAR),
      sampler(0, SAMP_MINFILTER, TEXF_LINEAR)}},
    {filterMode,
     filterStage1Linear,
     {sampler(1, SAMP_MIPFILTER, TEXF_NONE), sampler(1, SAMP_MAGFILTER, TEXF_LINEAR),
      sampler(1, SAMP_MINFILTER, TEXF_LINEAR)}},
    {filterMode,
     filterStage0None,
     {sampler(0, SAMP_MIPFILTER, TEXF_NONE), sampler(0, SAMP_MAGFILTER, TEXF_NONE),
      sampler(0, SAMP_MINFILTER, TEXF_NONE)}},
    {filterMode,
     filterStage1None,
     {sampler(1, SAMP_MIPFILTER, TEXF_NONE), sampler(1, SAMP_MAGFILTER, TEXF_NONE),
      sampler(1, SAMP_MINFILTER, TEXF_NONE)}},
    {mipFilterMode, modeOn, {set(S::mipFiltering, 1)}},
    {mipFilterMode, modeOff, {set(S::mipFiltering, 0)}},
};

constexpr bool isBefore(const Preset& a, const Preset& b) {
    return a.mode < b.mode || (a.mode == b.mode && a.value < b.value);
}
static_assert(std::is_sorted(std::begin(presets), std::end(presets), isBefore));

void applyPreset(RenderDevice& device, int mode, int value) {
    const Preset* preset =
        std::lower_bound(std::begin(presets), std::end(presets), Preset{mode, value, {}}, isBefore);
    if (preset == std::end(presets) || preset->mode != mode || preset->value != value) return;
    Device3d* d3d = device.d3dDevice.get(); // modes for its creation come before it
    for (const auto& [target, state, to] : preset->changes) {
        const auto stageState = static_cast<TextureStageState>(state);
        const auto samplerState = static_cast<SamplerState>(state);
        switch (target) {
        case Change::nothing: return;
        case Change::device: d3d->setRenderState(static_cast<RenderState>(state), to); break;
        case Change::stage0: d3d->setTextureStageState(0, stageState, to); break;
        case Change::stage1: d3d->setTextureStageState(1, stageState, to); break;
        case Change::sampler0: d3d->setSamplerState(0, samplerState, to); break;
        case Change::sampler1: d3d->setSamplerState(1, samplerState, to); break;
        case Change::setting: device.settings[static_cast<RenderSetting>(state)] = to; break;
        }
    }
}

bool isComparison(int value) { return value >= modeLess && value <= modeNever; }

CompareFunction comparison(int value) {
    constexpr CompareFunction functions[]{CMP_LESS,      CMP_GREATER,      CMP_ALWAYS,
                                          CMP_LESSEQUAL, CMP_GREATEREQUAL, CMP_EQUAL,
                                          CMP_NOTEQUAL,  CMP_NEVER};
    return functions[value - modeLess];
}

bool isOffScreenTarget(int value) {
    return value >= firstOffScreenTarget && value < firstOffScreenTarget + maxRenderTargets;
}

void setLightingMaterial(RenderDevice& device, float surface, float power) {
    device.d3dDevice->setRenderState(RS_LIGHTING, 1);
    device.d3dDevice->setMaterial({.diffuse = {surface, surface, surface, surface},
                                   .ambient = {surface, surface, surface, surface},
                                   .specular = {1, 1, 1, 1},
                                   .power = power});
}

// 0 leaves a state as it is.
struct StencilPreset {
    int value;
    uint32_t reference, function;
    bool masks;
    uint32_t pass, fail, depthFail;
};

constexpr StencilPreset stencilPresets[]{
    {stencilIncrement, 1, 0, true, STENCILOP_INCR, STENCILOP_KEEP, 0},
    {stencilDecrement, 1, 0, true, STENCILOP_DECR, STENCILOP_KEEP, 0},
    {stencilWriteOne, 1, 0, true, STENCILOP_REPLACE, STENCILOP_KEEP, 0},
    {stencilWriteZero, 0, 0, true, STENCILOP_REPLACE, STENCILOP_KEEP, 0},
    {stencilIncrementClamped, 1, 0, true, STENCILOP_INCRSAT, STENCILOP_KEEP, 0},
    {stencilDecrementClamped, 1, 0, true, STENCILOP_DECRSAT, STENCILOP_KEEP, 0},
    {stencilWhereZero, 0, CMP_EQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilWhereOne, 1, CMP_EQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilWhereNotOne, 1, CMP_NOTEQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilWhereNotZero, 0, CMP_NOTEQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilWhereAtLeastOne, 1, CMP_LESSEQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilWhereAtMostOne, 1, CMP_GREATEREQUAL, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {modeAlways, 1, CMP_ALWAYS, false, STENCILOP_KEEP, STENCILOP_KEEP, 0},
    {stencilInvert, 0, CMP_NOTEQUAL, true, STENCILOP_ZERO, STENCILOP_INCR, STENCILOP_INCR},
    {stencilClearWhereSet, 0, CMP_NOTEQUAL, false, STENCILOP_REPLACE, STENCILOP_KEEP, 0},
    {stencilWriteWhereZero, 0, CMP_EQUAL, false, STENCILOP_REPLACE, STENCILOP_KEEP, 0},
};

void setStencilMode(RenderDevice& device, int value) {
    StencilPreset preset{value, 0, 0, true, STENCILOP_REPLACE, STENCILOP_KEEP, 0};
    if (value > stencilWhereEqualBase) {
        preset.reference = value - stencilWhereEqualBase;
        preset.function = CMP_EQUAL;
        preset.masks = false;
    } else if (value >= stencilWriteBase) {
        preset.reference = value - stencilWriteBase;
    } else {
        const auto* found = std::find_if(std::begin(stencilPresets), std::end(stencilPresets),
                                         [&](const StencilPreset& p) { return p.value == value; });
        if (found == std::end(stencilPresets)) return;
        preset = *found;
        if ((value == stencilIncrement || value == stencilDecrement) &&
            device.settings[S::stencilDepthFail] == 1)
            preset.depthFail = preset.pass;
    }

    Device3d& d3d = *device.d3dDevice;
    d3d.setRenderState(RS_STENCILREF, preset.reference);
    if (preset.function) d3d.setRenderState(RS_STENCILFUNC, preset.function);
    if (preset.masks) {
        d3d.setRenderState(RS_STENCILMASK, 0xffffffff);
        d3d.setRenderState(RS_STENCILWRITEMASK, 0xffffffff);
    }
    d3d.setRenderState(RS_STENCILPASS, preset.pass);
    d3d.setRenderState(RS_STENCILFAIL, preset.fail);
    if (preset.depthFail) d3d.setRenderState(RS_STENCILZFAIL, preset.depthFail);
}

void setTargetMode(RenderDevice& device, int value) {
    if (value == anyOffScreenTarget) value = firstOffScreenTarget;
    if (value == mainRenderTarget || isOffScreenTarget(value)) selectRenderTarget(device, value);
    device.settings[S::J] = value;
    if (value != passStencilTestedWithDepth) device.depthOnly = value == passStencilOnly;

    const bool needsStencil = value == passStencilOnly || value == passStencilTested ||
                              value == passStencilDepthFail || value == passStencilTestedWithDepth;
    if (device.hasStencil || !needsStencil) applyPreset(device, targetMode, value);
}

void setTechniqueMode(RenderDevice& device, int value) {
    RenderSettings& settings = device.settings;
    switch (value & 1023) {
    case lightmapsDarken: settings[S::lightmapDarkening] = 1; break;
    case lightmapsDoNotDarken: settings[S::lightmapDarkening] = 0; break;
    case lightmapsFlat: settings[S::lightmapTechnique] = 1; break;
    case lightmapsFlatToo: settings[S::lightmapTechnique] = 2; break;
    case lightmapsBumped: settings[S::lightmapTechnique] = 0; break;
    default:
        switch (value & ~1023) {
        case 0x3c00:
        case 0x1c00: settings[S::horizonTechnique] = settings[S::lightmapTechnique] = 0; break;
        case 0x0c00:
            settings[S::horizonTechnique] = 2;
            settings[S::lightmapTechnique] = 0;
            break;
        case 0x0400: settings[S::horizonTechnique] = 3; break;
        }
        if (value & 0x4000) settings[S::horizonTechnique] = 3;
    }
    selectBuiltinEffectTechniques(device);
}

} // namespace

void setRenderMode(RenderDevice& device, int mode, int value) {
    if (mode == quadBatchMode) {
        if (value != switchOff && value != switchOn) return;
        device.quadBatch.clear();
        device.quadBatchOpen = value == switchOn;
        return;
    }
    flushQuadBatch(device);
    Device3d* const d3d = device.d3dDevice.get(); // some modes are for its creation
    const auto setIf = [&](bool condition, RenderState state) {
        d3d->setRenderState(state, condition);
    };
    switch (mode) {
    case depthMode:
        device.settings[S::Q] = value;
        if (isComparison(value) && value != modeNever)
            d3d->setRenderState(RS_ZFUNC, comparison(value));
        break;
    case textureStage0Mode:
    case textureStage1Mode:
        if (value == stageUntextured) {
            device.stage0Texture = device.stage1Texture = textureSlots::noTexture;
            d3d->setTexture(0, nullptr);
            d3d->setTexture(1, nullptr);
        } else if (value == stageModulate || value == stageAdd) {
            (mode == textureStage0Mode ? device.stage0ColourOp : device.stage1ColourOp) =
                value == stageModulate ? TOP_MODULATE : TOP_ADD;
        }
        break;
    case blendingMode: device.depthOnly = false; break;
    case offScreenTargetsMode:
        if (value == switchOff) device.renderTargetsEnabled = false;
        if (value == switchOn || isOffScreenTarget(value)) {
            device.renderTargetsEnabled = true;
            device.renderTargetCount = value == switchOn ? 1 : value - firstOffScreenTarget + 1;
        }
        break;
    case targetMode: setTargetMode(device, value); return;
    case lightingMode:
        setIf(value == switchOn, RS_LIGHTING);
        setIf(value == switchOn && device.specularEnabled, RS_SPECULARENABLE);
        if (value == switchOn) setLightingMaterial(device, 1, 20);
        break;
    case slopeDepthBiasMode:
        d3d->setRenderState(RS_DEPTHBIAS, 0);
        d3d->setRenderState(RS_SLOPESCALEDEPTHBIAS,
                            std::bit_cast<uint32_t>(static_cast<float>(value) * -0.5f));
        break;
    case stencilMode:
        if (device.hasStencil) setStencilMode(device, value);
        break;
    case ditherMode: setIf(value == switchOn, RS_DITHERENABLE); break;
    case specularMode:
        device.specularEnabled = value == switchOn || value == specularOnly;
        setIf(device.specularEnabled, RS_SPECULARENABLE);
        if (value == specularOnly) setLightingMaterial(device, 0, 60);
        break;
    case partTextureMode:
        device.settings[S::partTextureSource] = value == mirrorBoundTexture;
        break;
    case bumpOffsetMode: device.bumpTextureOffset = value; break;
    case displaceOffsetMode: device.displaceTextureOffset = value; break;
    case horizonOffsetMode: device.horizonTextureOffset = value; break;
    case alphaTestMode:
        if (value <= 255) d3d->setRenderState(RS_ALPHAREF, static_cast<uint32_t>(value));
        if (isComparison(value)) d3d->setRenderState(RS_ALPHAFUNC, comparison(value));
        if (value == modeOn || value == modeOff) setIf(value == modeOn, RS_ALPHATESTENABLE);
        break;
    case effectTechniqueMode: setTechniqueMode(device, value); break;
    case lightmapLaneMode:
        device.settings[S::lightmapLanes] = value >= 1 && value <= 15 ? value : 1;
        break;
    }
    applyPreset(device, mode, value);
}

} // namespace korvane
