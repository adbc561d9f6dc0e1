#include "render/render_modes.h"

#include <algorithm>
#include <bit>

#include "render/primitives.h"
#include "render/render_targets.h"

namespace korvane {
namespace {

struct Change {
    enum Target : uint8_t { nothing, device, stage0 } target;
    uint8_t state;
    uint32_t value;
};
constexpr Change set(RenderState state, uint32_t value) {
    return {Change::device, static_cast<uint8_t>(state), value};
}
constexpr Change set(TextureStageState state, uint32_t value) {
    return {Change::stage0, static_cast<uint8_t>(state), value};
}

using Changes = std::array<Change, 10>;

struct Preset {
    RenderPreset preset;
    Changes changes;
};

constexpr Changes whereStencil(CompareFunction function, uint32_t reference) {
    return {set(RS_STENCILREF, reference), set(RS_STENCILFUNC, function),
            set(RS_STENCILPASS, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP)};
}

// By mode and value. Modes that compute with their value are in setRenderMode.
constexpr Preset presets[]{
    {depthOff, {set(RS_ZENABLE, 0), set(RS_ZWRITEENABLE, 0)}},
    {depthOn, {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1)}},
    {depthReadOnly, {set(RS_ZWRITEENABLE, 0)}},

    {cullNone, {set(RS_CULLMODE, CULL_NONE)}},
    {cullClockwise, {set(RS_CULLMODE, CULL_CW)}},
    {cullCounterClockwise, {set(RS_CULLMODE, CULL_CCW)}},

    {stageUntextured, {set(TSS_COLOROP, TOP_MODULATE), set(TSS_ALPHAOP, TOP_MODULATE)}},
    {stageTextured,
     {set(TSS_COLORARG1, TA_TEXTURE), set(TSS_COLORARG2, TA_DIFFUSE),
      set(TSS_ALPHAARG1, TA_TEXTURE), set(TSS_ALPHAARG2, TA_DIFFUSE),
      set(TSS_COLOROP, TOP_MODULATE), set(TSS_ALPHAOP, TOP_MODULATE)}},

    {blendOff, {set(RS_ALPHABLENDENABLE, 0)}},
    {blendAlpha,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA),
      set(RS_DESTBLEND, BLEND_INVSRCALPHA)}},
    {blendAdditive,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_SRCALPHA), set(RS_DESTBLEND, BLEND_ONE)}},
    {blendDarken,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_DESTCOLOR),
      set(RS_DESTBLEND, BLEND_ZERO)}},

    {passStencilOnly,
     {set(RS_ALPHABLENDENABLE, 1), set(RS_SRCBLEND, BLEND_ZERO), set(RS_DESTBLEND, BLEND_ONE),
      set(RS_STENCILFUNC, CMP_ALWAYS), set(RS_STENCILZFAIL, STENCILOP_KEEP),
      set(RS_STENCILFAIL, STENCILOP_KEEP), set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0),
      set(RS_STENCILENABLE, 1), set(RS_SHADEMODE, SHADE_FLAT)}},
    {passOpaque,
     {set(RS_SRCBLEND, BLEND_ONE), set(RS_DESTBLEND, BLEND_ZERO), set(RS_ZENABLE, 1),
      set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 0), set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {passStencilTested,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 0), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},
    {passStencilTestedWithDepth,
     {set(RS_ZENABLE, 1), set(RS_ZWRITEENABLE, 1), set(RS_STENCILENABLE, 1),
      set(RS_STENCILZFAIL, STENCILOP_KEEP), set(RS_STENCILFAIL, STENCILOP_KEEP),
      set(RS_SHADEMODE, SHADE_GOURAUD)}},

    {stencilWriteOne,
     {set(RS_STENCILREF, 1), set(RS_STENCILPASS, STENCILOP_REPLACE),
      set(RS_STENCILFAIL, STENCILOP_KEEP)}},
    {stencilWhereZero, whereStencil(CMP_EQUAL, 0)},
    {stencilWhereOne, whereStencil(CMP_EQUAL, 1)},
    {stencilWhereNotZero, whereStencil(CMP_NOTEQUAL, 0)},
};

constexpr bool isBefore(const Preset& a, const Preset& b) {
    return std::pair(a.preset.mode, a.preset.value) < std::pair(b.preset.mode, b.preset.value);
}
static_assert(std::is_sorted(std::begin(presets), std::end(presets), isBefore));

void applyPreset(RenderDevice& device, RenderPreset wanted) {
    const Preset* preset =
        std::lower_bound(std::begin(presets), std::end(presets), Preset{wanted, {}}, isBefore);
    if (preset == std::end(presets) || preset->preset != wanted) return;
    Device3d* d3d = device.d3dDevice.get(); // modes for its creation come before it
    for (const auto& [target, state, to] : preset->changes) {
        switch (target) {
        case Change::nothing: return;
        case Change::device: d3d->setRenderState(static_cast<RenderState>(state), to); break;
        case Change::stage0:
            d3d->setTextureStageState(0, static_cast<TextureStageState>(state), to);
            break;
        }
    }
}

constexpr DeviceMaterial whiteMaterial{
    .diffuse = {1, 1, 1, 1}, .ambient = {1, 1, 1, 1}, .specular = {1, 1, 1, 1}, .power = 20};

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
    const int value = preset.value;
    if (value == mainRenderTarget || isOffScreenTarget(value)) selectRenderTarget(device, value);
    if (preset != passStencilTestedWithDepth) device.depthOnly = preset == passStencilOnly;

    const bool needsStencil = preset == passStencilOnly || preset == passStencilTested ||
                              preset == passStencilTestedWithDepth;
    if (device.hasStencil || !needsStencil) applyPreset(device, preset);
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
        if (isComparison(value) && value != modeNever) // nothing would be drawn any more
            d3d->setRenderState(RS_ZFUNC, comparison(value));
        break;
    case textureStage0Mode:
        if (preset == stageUntextured) {
            device.stage0Texture = textureSlots::noTexture;
            d3d->setTexture(0, nullptr);
            d3d->setTexture(1, nullptr);
        }
        break;
    case blendingMode: device.depthOnly = false; break;
    case textureCreationMode:
        if (preset == texturesClamped || preset == texturesRepeated)
            device.settings.clampTextures = preset == texturesClamped;
        if (preset == texturesWithMips || preset == texturesWithoutMips)
            device.settings.mipChains = preset == texturesWithMips;
        break;
    case partLayerMode:
        if (preset != partsAll && preset != partsOpaque && preset != partsBlended) break;
        device.settings.drawOpaqueParts = preset != partsBlended;
        device.settings.drawBlendedParts = preset != partsOpaque;
        break;
    case offScreenTargetsMode:
        if (isOffScreenTarget(value)) {
            device.renderTargetsEnabled = true;
            device.renderTargetCount = value - firstOffScreenTarget + 1;
        }
        break;
    case targetMode: setTargetMode(device, preset); return;
    case lightingMode:
        setIf(preset == lightingOn, RS_LIGHTING);
        setIf(preset == lightingOn && device.specularEnabled, RS_SPECULARENABLE);
        if (preset == lightingOn) d3d->setMaterial(whiteMaterial);
        break;
    case slopeDepthBiasMode:
        d3d->setRenderState(RS_DEPTHBIAS, 0);
        d3d->setRenderState(RS_SLOPESCALEDEPTHBIAS,
                            std::bit_cast<uint32_t>(static_cast<float>(value) * -0.5f));
        break;
    case stencilMode:
        if (!device.hasStencil) return;
        break;
    case specularMode:
        device.specularEnabled = preset == specularOn;
        setIf(device.specularEnabled, RS_SPECULARENABLE);
        break;
    case partTextureMode: device.settings.mirrorSecondTexture = preset != mirrorBoundTexture; break;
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
