#include "render/render_modes.h"

#include <algorithm>
#include <bit>
#include <span>

#include "render/primitives.h"
#include "render/render_targets.h"

namespace korvane {
namespace {

struct Change {
    enum Target : uint8_t { nothing, device, stage, sampler, setting } target;
    uint8_t state, stageNumber;
    uint32_t value;
    int RenderSettings::*place = nullptr; // of a setting
};
constexpr Change set(RenderState state, uint32_t value) {
    return {Change::device, static_cast<uint8_t>(state), 0, value};
}
constexpr Change set(TextureStageState state, uint32_t value, uint8_t stage = 0) {
    return {Change::stage, static_cast<uint8_t>(state), stage, value};
}
constexpr Change set(SamplerState state, uint32_t value, uint8_t stage) {
    return {Change::sampler, static_cast<uint8_t>(state), stage, value};
}
constexpr Change set(int RenderSettings::*setting, uint32_t value) {
    return {Change::setting, 0, 0, value, setting};
}

using S = RenderSettings;
using Changes = std::array<Change, 11>;

constexpr Changes toStencilOnly(StencilOperation depthFail, uint32_t countsBehind) {
    return {set(RS_ALPHABLENDENABLE, 1),
            set(RS_SRCBLEND, BLEND_ZERO),
            set(RS_DESTBLEND, BLEND_ONE),
            set(RS_STENCILFUNC, CMP_ALWAYS),
            set(RS_STENCILZFAIL, depthFail),
            set(RS_STENCILFAIL, STENCILOP_KEEP),
            set(RS_ZENABLE, 1),
            set(RS_ZWRITEENABLE, 0),
            set(RS_STENCILENABLE, 1),
            set(RS_SHADEMODE, SHADE_FLAT),
            set(&S::stencilDepthFail, countsBehind)};
}

struct Preset {
    RenderPreset preset;
    Changes changes;
};

constexpr Changes whereStencil(CompareFunction function, uint32_t reference,
                               StencilOperation pass = STENCILOP_KEEP) {
    return {set(RS_STENCILREF, reference), set(RS_STENCILFUNC, function), set(RS_STENCILPASS, pass),
            set(RS_STENCILFAIL, STENCILOP_KEEP)};
}

constexpr Changes toStencil(StencilOperation pass, uint32_t reference) {
    return {set(RS_STENCILREF, reference), set(RS_STENCILMASK, 0xffffffff),
            set(RS_STENCILWRITEMASK, 0xffffffff), set(RS_STENCILPASS, pass),
            set(RS_STENCILFAIL, STENCILOP_KEEP)};
}

// By mode and value. Modes that compute with their value are in setRenderMode.
constexpr Preset presets[]{
    {depthOff, {set(RS_ZENABLE, 0), set(RS_ZWRITEENABLE, 0)}},
    {depthOn, {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1)}},
    {depthReadOnly, {set(RS_ZWRITEENABLE, 0)}},

    {cullNone, {set(RS_CULLMODE, CULL_NONE)}},
    {cullClockwise, {set(RS_CULLMODE, CULL_CW), set(&S::culling, 0)}},
    {cullCounterClockwise, {set(RS_CULLMODE, CULL_CCW), set(&S::culling, 1)}},

    {stageUntextured, {set(TSS_COLOROP, TOP_MODULATE), set(TSS_ALPHAOP, TOP_MODULATE)}},
    {stageTextured,
     {set(TSS_COLORARG1, TA_TEXTURE), set(TSS_COLORARG2, TA_DIFFUSE),
      set(TSS_ALPHAARG1, TA_TEXTURE), set(TSS_ALPHAARG2, TA_DIFFUSE),
      set(TSS_COLOROP, TOP_MODULATE), set(TSS_ALPHAOP, TOP_MODULATE)}},

    {blendOff, {set(RS_ALPHABLENDENABLE, 0), set(&S::blending, 0)}},
    {blendAlpha,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA),
      set(RS_DESTBLEND, BLEND_INVSRCALPHA), set(&S::blending, 0)}},
    {blendAdditive,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA), set(RS_DESTBLEND, BLEND_ONE),
      set(&S::blending, 1)}},
    {blendDarken,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_DESTCOLOR),
      set(RS_DESTBLEND, BLEND_ZERO)}},

    {texturesClamped, {set(&S::clampTextures, 1)}},
    {texturesRepeated, {set(&S::clampTextures, 0)}},
    {texturesWithMips, {set(&S::mipChains, 1)}},
    {texturesWithoutMips, {set(&S::mipChains, 0)}},

    {passStencilOnly, toStencilOnly(STENCILOP_KEEP, 0)},
    {passOpaque,
     {set(RS_SRCBLEND, BLEND_ONE), set(RS_DESTBLEND, BLEND_ZERO), set(RS_ZENABLE, 1),
      set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 0), set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {passStencilTested,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {passDepthOnly,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_ZERO), set(RS_DESTBLEND, BLEND_ONE),
      set(RS_ZWRITEENABLE, 1)}},
    {passStencilTestedWithDepth,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},

    {stencilWriteOne, toStencil(STENCILOP_REPLACE, 1)},
    {stencilWhereZero, whereStencil(CMP_EQUAL, 0)},
    {stencilWhereOne, whereStencil(CMP_EQUAL, 1)},
    {stencilWhereNotZero, whereStencil(CMP_NOTEQUAL, 0)},

    {partsAll, {set(&S::partPasses, 1)}},
    {partsOpaque, {set(&S::partPasses, 0)}},
    {partsAsMirrors, {set(&S::partPasses, 2)}},
    {partsAsPanes, {set(&S::partPasses, 3)}},
    {partsAllWithMirrors, {set(&S::partPasses, 4)}},
    {partsAsBars, {set(&S::partPasses, 5)}},

    {volumesBefore, {set(&S::shadowVolumeMethod, 0)}},
    {volumesKeepBehindEye, {set(&S::skipVolumesBehindEye, 0)}},
};

constexpr Changes combine(TextureOperation operation) {
    return {set(TSS_COLOROP, operation), set(TSS_COLORARG1, TA_TEXTURE),
            set(TSS_COLORARG2, TA_DIFFUSE), set(TSS_ALPHAARG1, TA_TEXTURE),
            set(TSS_ALPHAARG2, TA_DIFFUSE)};
}

constexpr Changes filterStage(uint8_t stage, TextureFilter filter) {
    return {set(SAMP_MIPFILTER, TEXF_NONE, stage), set(SAMP_MAGFILTER, filter, stage),
            set(SAMP_MINFILTER, filter, stage)};
}

// The same for programs on the engine.
constexpr Preset programPresets[]{
    {{depthMode, modeOn}, {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1)}},
    {{depthMode, modeOff}, {set(RS_ZENABLE, 0), set(RS_ZWRITEENABLE, 0)}},
    {depthDefaultTest, {set(RS_ZFUNC, CMP_LESSEQUAL)}},

    {stageModulate, combine(TOP_MODULATE)},
    {stageAdd, combine(TOP_ADD)},
    {coordinatesGoRound, {set(RS_WRAP0, WRAP_U | WRAP_V), set(RS_WRAP1, WRAP_U | WRAP_V)}},
    {coordinatesGoStraight, {set(RS_WRAP0, 0), set(RS_WRAP1, 0)}},

    {blendInvertedAlpha,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_INVSRCALPHA),
      set(RS_DESTBLEND, BLEND_SRCALPHA), set(&S::blending, 2)}},

    {{textureCreationMode, 11}, {set(&S::keptZ, 1)}},
    {{textureCreationMode, 12}, {set(&S::keptZ, 0)}},
    {{textureCreationMode, 66}, {set(&S::keptW, 0)}},
    {{textureCreationMode, 67}, {set(&S::keptW, 1)}},

    {targetsLikeView, {set(&S::targetsLikeView, 1)}},
    {targetsSquare, {set(&S::targetsLikeView, 0)}},

    {passStencilDepthFail, toStencilOnly(STENCILOP_REPLACE, 1)},

    {stencilIncrement, toStencil(STENCILOP_INCR, 1)},
    {stencilDecrement, toStencil(STENCILOP_DECR, 1)},
    {stencilWhereNotOne, whereStencil(CMP_NOTEQUAL, 1)},
    {stencilWhereAtLeastOne, whereStencil(CMP_LESSEQUAL, 1)},
    {stencilWhereAtMostOne, whereStencil(CMP_GREATEREQUAL, 1)},
    {stencilIncrementClamped, toStencil(STENCILOP_INCRSAT, 1)},
    {stencilDecrementClamped, toStencil(STENCILOP_DECRSAT, 1)},
    {stencilWriteZero, toStencil(STENCILOP_REPLACE, 0)},
    {stencilInvert,
     {set(RS_STENCILREF, 0), set(RS_STENCILFUNC, CMP_NOTEQUAL), set(RS_STENCILMASK, 0xffffffff),
      set(RS_STENCILWRITEMASK, 0xffffffff), set(RS_STENCILPASS, STENCILOP_ZERO),
      set(RS_STENCILFAIL, STENCILOP_INCR), set(RS_STENCILZFAIL, STENCILOP_INCR)}},
    {stencilClearWhereSet, whereStencil(CMP_NOTEQUAL, 0, STENCILOP_REPLACE)},
    {stencilWriteWhereZero, whereStencil(CMP_EQUAL, 0, STENCILOP_REPLACE)},
    {stencilEverywhere, whereStencil(CMP_ALWAYS, 1)},

    {stage1Off, {set(TSS_COLOROP, TOP_DISABLE, 1), set(TSS_ALPHAOP, TOP_DISABLE, 1)}},
    {stage1Textured, {set(TSS_COLORARG1, TA_TEXTURE, 1), set(TSS_COLORARG2, TA_CURRENT, 1)}},
    {stage1Modulate, {set(TSS_COLOROP, TOP_MODULATE, 1)}},
    {stage1Add, {set(TSS_COLOROP, TOP_ADD, 1)}},

    {environmentOneLight, {set(&S::environmentTwoLights, 0)}},
    {environmentTwoLights, {set(&S::environmentTwoLights, 1)}},
    {{keptEMode, 52}, {set(&S::keptE, 1)}},
    {{keptEMode, 53}, {set(&S::keptE, 0)}},
    {effectShadersOff, {set(&S::effectShaders, 0)}},
    {effectShadersOn, {set(&S::effectShaders, 1)}},
    {volumesBehind, {set(&S::shadowVolumeMethod, 1)}},
    {volumesUnclamped, {set(&S::shadowVolumeMethod, 2)}},
    {volumesSkipBehindEye, {set(&S::skipVolumesBehindEye, 1)}},
    {{keptLMode, 68}, {set(&S::keptL, 1)}},
    {{keptLMode, 69}, {set(&S::keptL, 0)}},
    {{keptLMode, 73}, {set(&S::keptL, 2)}},
    {{keptLMode, 74}, {set(&S::keptL, 3)}},
    {lightmapsCopied, {set(&S::lightmapCopies, 1)}},
    {lightmapsNotCopied, {set(&S::lightmapCopies, 0)}},
    {stencilReplaceOff, {set(&S::replaceStencilAtEnd, 0)}},
    {stencilReplaceOn, {set(&S::replaceStencilAtEnd, 1)}},
    {clippingOff, {set(RS_CLIPPING, 0)}},
    {clippingOn, {set(RS_CLIPPING, 1)}},
    {smoothLinesOff, {set(RS_ANTIALIASEDLINEENABLE, 0)}},
    {smoothLinesOn, {set(RS_ANTIALIASEDLINEENABLE, 1)}},
    {{keptIMode, 77}, {set(&S::keptI, 1)}},
    {{keptIMode, 78}, {set(&S::keptI, 0)}},
    {filterStage0Linear, filterStage(0, TEXF_LINEAR)},
    {filterStage1Linear, filterStage(1, TEXF_LINEAR)},
    {filterStage0None, filterStage(0, TEXF_NONE)},
    {filterStage1None, filterStage(1, TEXF_NONE)},
    {mipFilterOn, {set(&S::mipFiltering, 1)}},
    {mipFilterOff, {set(&S::mipFiltering, 0)}},
};

constexpr bool isBefore(const Preset& a, const Preset& b) {
    return std::pair(a.preset.mode, a.preset.value) < std::pair(b.preset.mode, b.preset.value);
}
static_assert(std::is_sorted(std::begin(presets), std::end(presets), isBefore));
static_assert(std::is_sorted(std::begin(programPresets), std::end(programPresets), isBefore));

void applyChanges(RenderDevice& device, const Changes& changes) {
    Device3d* d3d = device.d3dDevice.get(); // modes for its creation come before it
    for (const auto& [target, state, stage, to, setting] : changes) {
        switch (target) {
        case Change::nothing: return;
        case Change::device: d3d->setRenderState(static_cast<RenderState>(state), to); break;
        case Change::stage:
            d3d->setTextureStageState(stage, static_cast<TextureStageState>(state), to);
            break;
        case Change::sampler:
            d3d->setSamplerState(stage, static_cast<SamplerState>(state), to);
            break;
        case Change::setting: device.settings.*setting = static_cast<int>(to); break;
        }
    }
}

void applyPreset(RenderDevice& device, RenderPreset wanted) {
    for (const std::span<const Preset> rows :
         {std::span<const Preset>(presets), {programPresets}}) {
        const auto preset =
            std::lower_bound(rows.begin(), rows.end(), Preset{wanted, {}}, isBefore);
        if (preset != rows.end() && preset->preset == wanted)
            return applyChanges(device, preset->changes);
    }
}

constexpr DeviceMaterial mirrorMaterial{
    .diffuse = {}, .ambient = {}, .specular = {1, 1, 1, 1}, .power = 60};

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

void setTargetMode(RenderDevice& device, RenderPreset preset) {
    const int value = preset == toFirstOffScreenTarget ? firstOffScreenTarget : preset.value;
    if (value == mainRenderTarget || isOffScreenTarget(value)) selectRenderTarget(device, value);
    device.settings.pass = preset.value;

    const bool stencilOnly = preset == passStencilOnly || preset == passStencilDepthFail;
    const bool needsStencil =
        stencilOnly || preset == passStencilTested || preset == passStencilTestedWithDepth;
    if (needsStencil && !device.hasStencil) return;
    device.depthOnly = stencilOnly || preset == passDepthOnly;
    applyPreset(device, preset);
}

// Marks that are counted, and those of any number.
void setStencilMode(RenderDevice& device, RenderPreset preset) {
    const int value = preset.value;
    if (value > stencilWhere(0).value)
        return applyChanges(
            device, whereStencil(CMP_EQUAL, value - stencilWhere(0).value, STENCILOP_REPLACE));
    if (value >= stencilWrite(0).value)
        return applyChanges(device, toStencil(STENCILOP_REPLACE, value - stencilWrite(0).value));
    applyPreset(device, preset);
    if (device.settings.stencilDepthFail != 1) return;
    if (preset == stencilIncrement) applyChanges(device, {set(RS_STENCILZFAIL, STENCILOP_INCR)});
    if (preset == stencilDecrement) applyChanges(device, {set(RS_STENCILZFAIL, STENCILOP_DECR)});
}

// Besides its presets, the mode takes a technique of the horizon maps in its upper bits.
void setTechniqueMode(RenderDevice& device, int value) {
    constexpr int lowBits = 1023;
    RenderSettings& settings = device.settings;
    const RenderPreset low{effectTechniqueMode, value & lowBits};
    const RenderPreset high{effectTechniqueMode, value & ~lowBits};
    if (low == lightmapsDarken || low == lightmapsDoNotDarken) {
        settings.lightmapDarkening = low == lightmapsDarken;
    } else if (low == lightmapsFlat || low == lightmapsFlatToo || low == lightmapsBumped) {
        settings.lightmapTechnique = low == lightmapsBumped ? 0 : low == lightmapsFlat ? 1 : 2;
    } else if (high == horizonsFirst || high == horizonsFirstToo || high == horizonsFiltered) {
        settings.horizonTechnique = high == horizonsFiltered ? 2 : 0;
        settings.lightmapTechnique = 0;
    } else if (high == horizonsWithoutShadows || value & horizonsWithoutShadowsToo.value) {
        settings.horizonTechnique = 3;
    }
    selectBuiltinEffectTechniques(device);
}

} // namespace

void setRenderMode(RenderDevice& device, int mode, int value) {
    const RenderPreset preset{static_cast<RenderMode>(mode), value};
    if (mode == quadBatchMode) {
        if (preset != quadBatchClosed && preset != quadBatchOpen) return;
        device.quadBatch.clear();
        device.quadBatchOpen = preset == quadBatchOpen;
        return;
    }
    flushQuadBatch(device);
    Device3d* const d3d = device.d3dDevice.get(); // some modes are for its creation
    const auto setIf = [&](bool condition, RenderState state) {
        d3d->setRenderState(state, condition);
    };
    switch (mode) {
    case depthMode:
        device.settings.depth = value;
        if (isComparison(value) && value != modeNever) // nothing would be drawn any more
            d3d->setRenderState(RS_ZFUNC, comparison(value));
        break;
    case textureStage0Mode:
    case textureStage1Mode:
        if (preset == stageUntextured || preset == stage1Off) {
            device.stage0Texture = device.stage1Texture = textureSlots::noTexture;
            d3d->setTexture(0, nullptr);
            d3d->setTexture(1, nullptr);
        }
        if (preset == stageModulate || preset == stageAdd)
            device.stage0ColourOp = preset == stageAdd ? TOP_ADD : TOP_MODULATE;
        if (preset == stage1Modulate || preset == stage1Add)
            device.stage1ColourOp = preset == stage1Add ? TOP_ADD : TOP_MODULATE;
        break;
    case blendingMode: device.depthOnly = false; break;
    case offScreenTargetsMode:
        if (preset == offScreenTargetsNone) device.renderTargetsEnabled = false;
        if (preset == offScreenTargetsOne || isOffScreenTarget(value)) {
            device.renderTargetsEnabled = true;
            device.renderTargetCount =
                preset == offScreenTargetsOne ? 1 : value - firstOffScreenTarget + 1;
        }
        break;
    case targetMode: setTargetMode(device, preset); return;
    case lightingMode:
        setIf(preset == lightingOn, RS_LIGHTING);
        setIf(preset == lightingOn && device.specularEnabled, RS_SPECULARENABLE);
        if (preset == lightingOn) d3d->setMaterial(device.material = whiteMaterial);
        break;
    case slopeDepthBiasMode:
        d3d->setRenderState(RS_DEPTHBIAS, 0);
        d3d->setRenderState(RS_SLOPESCALEDEPTHBIAS,
                            std::bit_cast<uint32_t>(static_cast<float>(value) * -0.5f));
        break;
    case stencilMode:
        if (device.hasStencil) setStencilMode(device, preset);
        return;
    case ditherMode: setIf(preset == ditherOn, RS_DITHERENABLE); break;
    case specularMode:
        device.specularEnabled = preset == specularOn || preset == specularOnly;
        setIf(device.specularEnabled, RS_SPECULARENABLE);
        if (preset == specularOnly) {
            d3d->setRenderState(RS_LIGHTING, 1);
            d3d->setMaterial(device.material = mirrorMaterial);
        }
        break;
    case partTextureMode: device.settings.mirrorBoundTexture = preset == mirrorBoundTexture; break;
    case effectTechniqueMode: setTechniqueMode(device, value); return;
    case lightmapLaneMode:
        device.settings.lightmapLanes = value >= 1 && value <= maxLightmapLanes ? value : 1;
        break;
    case bumpOffsetMode: device.bumpTextureOffset = value; break;
    case displaceOffsetMode: device.displaceTextureOffset = value; break;
    case horizonOffsetMode: device.horizonTextureOffset = value; break;
    case alphaTestMode:
        if (value <= 255) d3d->setRenderState(RS_ALPHAREF, static_cast<uint32_t>(value));
        if (isComparison(value)) d3d->setRenderState(RS_ALPHAFUNC, comparison(value));
        if (value == modeOn || value == modeOff) setIf(value == modeOn, RS_ALPHATESTENABLE);
        break;
    }
    applyPreset(device, preset);
}

} // namespace korvane
