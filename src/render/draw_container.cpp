#include "render/draw_container.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <optional>

#include "core/matrix_builders.h"
#include "render/container_effects.h"
#include "render/from_eye.h"
#include "render/lights.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"

namespace korvane {
namespace {

using P = BuiltinParameter;

std::array<float, 4> vector(Vec3 v, float w = 0) { return {v.x, v.y, v.z, w}; }
std::array<float, 4> vector(float value) { return {value, value, value, value}; }

Vec3 row(const Matrix4& m, int number) { return {m(number, 0), m(number, 1), m(number, 2)}; }

// --- Where a part finds its textures ----------------------------------------------------------

// A number below 0 would be an off-screen target.
int ownTexture(int number) { return number < 0 ? textureSlots::noTexture : number; }

int selectTexture(const RenderDevice& device, const ContainerPart& part, PartTexture what,
                  int number) {
    const auto& select = device.partTextureSelectors[what];
    return select ? select(part) : ownTexture(number);
}

// --- Drawing ------------------------------------------------------------------------------------

// Null for a container that keeps its shape.
std::shared_ptr<DeviceBuffer> secondPose(const VertexBufferContainer& container) {
    return container.flags & morphing && !container.morphBuffers.empty() ? container.morphBuffers[0]
                                                                         : nullptr;
}

struct ContainerDrawing {
    RenderDevice& device;
    Device3d& d3d;
    VertexBufferContainer& container;
    bool markLastPass; // in the stencil buffer, so that no surface is darkened twice
    bool withOpaque = true, withBlended = true; // of the parts

    int layoutCode() const { return container.formatCode % skinnedFormat; }
    bool has(uint32_t flag) const { return (container.flags & flag) != 0; }

    // The container whose own effect draws this one; null without.
    VertexBufferContainer* effectSource() const {
        if (device.effectSourceOverride) return device.effectSourceOverride;
        return has(ownEffect) ? &container : nullptr;
    }

    void drawAll() const { d3d.drawIndexedPrimitive(0, container.drawIndexCount / 3); }
    void drawPart(const ContainerPart& part) const {
        d3d.drawIndexedPrimitive(static_cast<int>(part.firstIndex),
                                 static_cast<int>(part.endIndex - part.firstIndex) / 3);
    }

    // An effect that could not be made must not hide what it is for.
    template <class Draw>
    void drawPasses(DeviceEffect* effect, const Draw& draw) const {
        if (!effect) return draw();
        const int passes = effect->begin();
        for (int i = 0; i < passes; ++i) {
            if (markLastPass)
                d3d.setRenderState(RS_STENCILPASS,
                                   i == passes - 1 ? STENCILOP_REPLACE : STENCILOP_KEEP);
            effect->pass(i);
            draw();
        }
        effect->end();
    }

    // Opaque parts first, then the blended ones.
    template <class Draw>
    void forEachPart(const Draw& draw) const {
        for (const bool blended : {false, true})
            if (blended ? withBlended : withOpaque)
                for (const ContainerPart& part : container.parts)
                    if ((part.blendMode != opaquePart) == blended) draw(part);
    }

    void bindVertices() const;
    void setMaterial(int texture) const;
    void setBlending(const ContainerPart& part) const;
    void blendPass(const ContainerPart& part, uint32_t writesDepth) const;

    void setWorld(const BuiltinEffect& effect) const;
    DeviceEffect* prepareEnvironmentMap() const;
    DeviceEffect* prepareTwoTextures() const;

    void drawWhole() const;
    void drawWithOwnEffect(const VertexBufferContainer& source) const;
    void drawShadowVolume() const;
    void drawVolume(int number, const VertexBufferContainer& volume,
                    const Matrix4& ontoNearPlane) const;

    void leaveStages() const;

    void drawParts() const;
    void drawChosenParts();
    void hideBehindSolidTexels() const;
    void drawPlainPart(const ContainerPart& part) const;
    void drawPartWithOwnEffect(VertexBufferContainer& source, const ContainerPart& part) const;
    void drawLitParts() const;
    void setDarkeningLights(const BuiltinEffect& effect, bool none) const;
};

void ContainerDrawing::bindVertices() const {
    d3d.setFVF(container.layout.fvf);
    d3d.setStreamSource(container.vertexBuffer, secondPose(container));
    d3d.setIndices(container.indexBuffer);
    if (secondPose(container) && !has(shadowVolume) && !effectSource()) {
        d3d.setRenderState(RS_VERTEXBLEND, VBF_TWEENING);
        d3d.setRenderState(RS_TWEENFACTOR, std::bit_cast<uint32_t>(container.tweenFactor));
    }

    d3d.setTextureStageState(0, TSS_COLOROP, device.stage0ColourOp);
    d3d.setTextureStageState(0, TSS_ALPHAOP, device.stage0ColourOp);
    d3d.setTextureStageState(0, TSS_COLORARG1, TA_TEXTURE);
    d3d.setTextureStageState(0, TSS_ALPHAARG1, TA_TEXTURE);
    d3d.setTextureStageState(0, TSS_COLORARG2, TA_DIFFUSE);
    d3d.setTextureStageState(0, TSS_ALPHAARG2, TA_DIFFUSE);
    if (container.layout.uv[0] < 0) d3d.setTexture(0, nullptr);
    setMaterial(device.stage0Texture);
}

// That of the texture, if it has one, under the lights of the fixed pipeline.
void ContainerDrawing::setMaterial(int texture) const {
    if (container.layout.normal < 0 || !d3d.renderState(RS_LIGHTING)) return;
    const GpuTexture* found = getGpuTexture(device.textureTable, texture);
    if (!found || !found->material) return d3d.setMaterial(device.material);
    const TextureMaterial& material = *found->material;
    d3d.setMaterial({.diffuse = material.diffuse,
                     .ambient = material.ambient,
                     .specular = material.specular,
                     .power = static_cast<float>(material.power)});
}

void ContainerDrawing::setBlending(const ContainerPart& part) const {
    d3d.setRenderState(RS_ALPHABLENDENABLE, part.blendMode != opaquePart);
    if (part.blendMode == opaquePart) return;
    d3d.setRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    d3d.setRenderState(RS_DESTBLEND,
                       part.blendMode == additivePart ? BLEND_ONE : BLEND_INVSRCALPHA);
}

// Of an effect that tells how a solid surface is drawn.
void ContainerDrawing::blendPass(const ContainerPart& part, uint32_t writesDepth) const {
    if (!d3d.renderState(RS_ALPHABLENDENABLE)) {
        setBlending(part);
        d3d.setRenderState(RS_ZWRITEENABLE, writesDepth);
    } else if (d3d.renderState(RS_SRCBLEND) == BLEND_ONE) {
        d3d.setRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    }
}

void ContainerDrawing::setWorld(const BuiltinEffect& effect) const {
    const FromEye fromEye(d3d);
    effect.effect->setMatrix(effect[P::matWorld],
                             fromEye.placement(Matrix4{d3d.transform(TS_WORLD)}).m);
    effect.effect->setMatrix(effect[P::matViewProj], fromEye.viewProjection.m);
}

// --- Environment maps and two textures --------------------------------------------------------

DeviceEffect* ContainerDrawing::prepareEnvironmentMap() const {
    const bool twoLights = device.settings.environmentTwoLights == 1;
    const BuiltinEffect* found =
        findBuiltinEffect(device, twoLights ? environmentEffect : environmentOneLightEffect);
    if (!found) return nullptr;
    DeviceEffect& effect = *found->effect;

    const Vec3 place = row(Matrix4{d3d.transform(TS_WORLD)}, 3);
    const Vec3 seen = normalizeVec3(place - container.referencePosition);
    container.lightDirection = -seen;
    const auto fromLight = [&](int light) {
        if (light < 0) return vector({}, 1);
        const Vec3 from =
            transformPointMatrix4(device.renderLights[light].position, device.baseMatrix);
        return vector(normalizeVec3(place - from), 1);
    };
    if (twoLights) {
        const int nearest = findNearestLight(device, place);
        const auto [first, second] = container.environmentLights.value_or(
            std::array{nearest, findNearestLightExcept(device, nearest, place)});
        effect.setVector((*found)[P::vecLight], fromLight(first));
        effect.setVector((*found)[P::vecLight2], fromLight(second));
        effect.setVector((*found)[P::ambient], vector(device.ambientColour));
    } else {
        effect.setVector((*found)[P::vecLight], vector(seen, 1));
    }
    effect.setVector((*found)[P::posCamera], vector(FromEye(d3d).eye));
    effect.setMatrix((*found)[P::matLight], buildViewMatrix4({}, -seen, 0).m);
    effect.setTexture((*found)[P::texMap], d3d.texture(1));
    effect.setTexture((*found)[P::texEnvMap], d3d.texture(0));
    setWorld(*found);
    return &effect;
}

DeviceEffect* ContainerDrawing::prepareTwoTextures() const {
    const int number = twoTexturesEffect + (device.stage0ColourOp == TOP_ADD ? 2 : 0) +
                       (device.stage1ColourOp == TOP_ADD ? 1 : 0);
    const BuiltinEffect* found = findBuiltinEffect(device, number);
    if (!found) return nullptr;
    const bool swapped = layoutCode() == lightmapFormat;
    found->effect->setTexture((*found)[P::tex1], d3d.texture(0));
    found->effect->setTexture((*found)[P::tex2], d3d.texture(1));
    found->effect->setInt((*found)[P::coord0], swapped ? 1 : 0);
    found->effect->setInt((*found)[P::coord1], swapped ? 0 : 1);
    return found->effect.get();
}

// --- Whole containers -------------------------------------------------------------------------

void ContainerDrawing::drawWhole() const {
    DeviceEffect* effect = nullptr;
    const bool twoTextures = layoutCode() == twoTexturesFormat || layoutCode() == lightmapFormat;
    if (!device.depthOnly && twoTextures) effect = prepareTwoTextures();
    if (!device.depthOnly && !twoTextures && has(environmentMapped))
        effect = prepareEnvironmentMap();
    drawPasses(effect, [&] { drawAll(); });
}

void ContainerDrawing::drawWithOwnEffect(const VertexBufferContainer& source) const {
    if (source.effect || &source == &container) drawPasses(source.effect.get(), [&] { drawAll(); });
}

// --- Shadow volumes ---------------------------------------------------------------------------

// Where a volume is closed before the eye. On the near plane itself, rounding could push the cap
// through it, and the open volume would darken what is lit.
float volumeCapDepth(const RenderDevice& device) {
    constexpr float gap = 0.005f;
    return device.nearPlane + gap;
}

void ContainerDrawing::drawVolume(int number, const VertexBufferContainer& volume,
                                  const Matrix4& ontoNearPlane) const {
    const BuiltinEffect* found = findBuiltinEffect(device, number);
    if (!found || !volume.vertexBuffer) return;
    DeviceEffect& effect = *found->effect;
    const FromEye fromEye(d3d);
    setWorld(*found);
    effect.setMatrix((*found)[P::matView], fromEye.view.m);
    effect.setMatrix((*found)[P::matProjNearPlane], ontoNearPlane.m);
    effect.setVector((*found)[P::light],
                     vector(fromEye.place(device.renderLights[container.lightIndex].position)));
    effect.setVector((*found)[P::length], vector(Vec3{1, 1, 1} * container.shadowLength));
    effect.setVector((*found)[P::nearDistance], vector(volumeCapDepth(device)));
    effect.setVector((*found)[P::interpolant], vector(container.tweenFactor));

    d3d.setStreamSource(volume.vertexBuffer, secondPose(volume));
    d3d.setIndices(volume.indexBuffer);
    const int passes = effect.begin();
    for (int i = 0; i < passes; ++i) {
        effect.pass(i);
        d3d.drawIndexedPrimitive(0, volume.drawIndexCount / 3);
    }
    effect.end();
}

// The plane just behind the near one, turned towards the light, or nothing when the object lies
// behind it and its shadow cannot reach the view. The places are those of `FromEye`.
std::optional<Vec4> findNearPlane(const RenderDevice& device, Vec3 object, Vec3 light) {
    const Vec3 direction = normalizeVec3(row(cameraMatrix(device), 2));
    const Vec3 onPlane = FromEye(*device.d3dDevice).eye + direction * volumeCapDepth(device);
    const auto distance = [&](Vec3 point) { return dotVec3(direction, point - onPlane); };
    if (device.settings.skipVolumesBehindEye != 0 && distance(object) < 0 &&
        std::abs(distance(object)) > std::abs(distance(light)))
        return std::nullopt;
    const Vec3 normal = distance(light) < 0 ? -direction : direction;
    return Vec4{normal.x, normal.y, normal.z, -dotVec3(normal, onPlane)};
}

void ContainerDrawing::drawShadowVolume() const {
    if (container.lightIndex < 0 || container.lightIndex > spareLight) return;
    const int method = device.settings.shadowVolumeMethod;
    const bool morphs = secondPose(container) != nullptr;
    const VertexBufferContainer* chained = container.chainedContainer.get();
    if (method == 1) {
        const int number = morphs ? depthFailMorphVolumeEffect : depthFailVolumeEffect;
        drawVolume(number, container, {});
        if (chained) drawVolume(number + 1, *chained, {});
        return;
    }
    const FromEye fromEye(d3d);
    const Vec3 light = fromEye.place(device.renderLights[container.lightIndex].position);
    const auto nearPlane =
        findNearPlane(device, fromEye.place(row(Matrix4{d3d.transform(TS_WORLD)}, 3)), light);
    if (!nearPlane) return;
    const Matrix4 ontoPlane = planarShadowMatrix4({light.x, light.y, light.z, 1}, *nearPlane);
    const int clamped = morphs ? morphVolumeEffect : shadowVolumeEffect;
    drawVolume(method == 0 || morphs ? clamped : openVolumeEffect, container, ontoPlane);
    if (chained && method == 0) drawVolume(clamped + 1, *chained, ontoPlane);
}

// --- Parts --------------------------------------------------------------------------------------

void ContainerDrawing::drawPlainPart(const ContainerPart& part) const {
    setBlending(part);
    const int colour = part.texture + device.partTextureBase;
    DeviceEffect* effect = nullptr;
    if (layoutCode() == lightmapFormat) {
        d3d.setTexture(0, findLightmapPage(device, selectTexture(device, part, lightPage,
                                                                 part.lightmapTexture)));
        // A base of -1 shows the light alone.
        setTextureStage1(device, device.partTextureBase == -1
                                     ? textureSlots::noTexture
                                     : selectTexture(device, part, colourTexture, colour));
        effect = prepareTwoTextures();
    } else if (layoutCode() == twoTexturesFormat) {
        setTextureStage0(device, selectTexture(device, part, lightPage, colour));
        setTextureStage1(device, selectTexture(device, part, colourTexture, part.texture2));
        effect = prepareTwoTextures();
    } else if (has(environmentMapped)) {
        setTextureStage1(device, selectTexture(device, part, colourTexture, colour));
        if (!device.settings.mirrorBoundTexture)
            setTextureStage0(device, ownTexture(part.texture2 + device.partTexture2Base));
        effect = prepareEnvironmentMap();
    } else {
        setTextureStage0(device, selectTexture(device, part, lightPage, colour));
        setMaterial(part.texture);
        if (markLastPass) d3d.setRenderState(RS_STENCILPASS, STENCILOP_REPLACE);
        drawPart(part);
        return;
    }
    drawPasses(effect, [&] { drawPart(part); });
}

void ContainerDrawing::drawPartWithOwnEffect(VertexBufferContainer& source,
                                             const ContainerPart& part) const {
    if (!source.effect) {
        if (&source == &container) drawPlainPart(part);
        return;
    }
    setBlending(part);
    const auto setTexture = [&](TextureRole role, int texture) {
        const std::string& name = source.textureParamNames[role];
        if (!name.empty()) setContainerEffectTexture(source, name, texture);
    };
    const auto setPage = [&](TextureRole role, int page) {
        const std::string& name = source.textureParamNames[role];
        if (!name.empty()) setContainerEffectLightmap(source, name, page);
    };
    if (device.partDrawHooks) {
        runPartDrawHooks(*device.partDrawHooks, source, part);
    } else {
        setTexture(textureRole, part.texture + device.partTextureBase);
        setTexture(texture2Role, part.texture2);
        setTexture(bumpRole, reliefOrFlat(device, part.texture + device.bumpTextureOffset));
    }
    setPage(lightmapRole, part.lightmapTexture);
    setPage(lightmap2Role, part.lightmapTexture2);
    if (device.stage0Texture != textureSlots::noTexture)
        setTexture(stage0Role, device.stage0Texture);
    if (device.stage1Texture != textureSlots::noTexture)
        setTexture(stage1Role, device.stage1Texture);
    const uint32_t writesDepth = d3d.renderState(RS_ZWRITEENABLE);
    drawPasses(source.effect.get(), [&] {
        if (source.handsOnAlpha && part.blendMode != opaquePart) blendPass(part, writesDepth);
        drawPart(part);
    });
}

void ContainerDrawing::setDarkeningLights(const BuiltinEffect& effect, bool none) const {
    constexpr std::pair<P, P> parameters[]{
        {P::vecLight1, P::vecVar1}, {P::vecLight2, P::vecVar2}, {P::vecLight3, P::vecVar3}};
    const FromEye fromEye(d3d);
    for (size_t i = 0; i < container.lights.size(); ++i) {
        const int number = container.lights[i];
        const bool shines = number >= 0 && number < maxRenderLights;
        const RenderLight& light = device.renderLights[shines ? number : spareLight];
        const float variable = none || !shines ? 0 : light.variable;
        effect.effect->setVector(effect[parameters[i].first],
                                 vector(fromEye.place(light.position)));
        effect.effect->setVector(effect[parameters[i].second],
                                 vector(Vec3{variable, variable, variable}));
    }
}

// Parts with light pages, and those that also have bumps with a horizon.
void ContainerDrawing::drawLitParts() const {
    const bool horizon = layoutCode() == horizonFormat;
    const bool darkens = horizon || device.settings.lightmapDarkening != 0;
    const BuiltinEffect* found = findBuiltinEffect(device, horizon   ? horizonEffect
                                                           : darkens ? darkenedLightmapEffect
                                                                     : lightmapEffect);
    if (!found) return forEachPart([&](const ContainerPart& part) { drawPlainPart(part); });
    DeviceEffect& effect = *found->effect;

    setWorld(*found);
    effect.setVector((*found)[P::eye], vector(FromEye(d3d).eye));
    if (darkens) setDarkeningLights(*found, horizon && has(noDarkening));

    forEachPart([&](const ContainerPart& part) {
        if (!horizon && device.partFilter && !device.partFilter(part)) return;
        const auto setPage = [&](P parameter, PartTexture what, int page) {
            effect.setTexture((*found)[parameter],
                              findLightmapPage(device, selectTexture(device, part, what, page)));
        };
        const auto slotOf = [&](PartTexture what, int offset) {
            return selectTexture(device, part, what, part.texture + offset);
        };
        const auto setSlot = [&](P parameter, int slot) {
            effect.setTexture((*found)[parameter], getSlotD3DTexture(device.textureTable, slot));
        };
        setPage(P::tex, lightPage, part.lightmapTexture);
        setSlot(P::lightmap, slotOf(colourTexture, device.partTextureBase));
        setPage(P::vectors, lightVectors, part.lightmapTexture2);
        setSlot(P::bump, reliefOrFlat(device, slotOf(bumpMap, device.bumpTextureOffset)));
        if (horizon) {
            setSlot(P::displace,
                    reliefOrFlat(device, slotOf(displacementMap, device.displaceTextureOffset)));
            setSlot(P::horizon, slotOf(horizonMap, device.horizonTextureOffset));
        }
        effect.setBool((*found)[P::transparent],
                       part.blendMode != opaquePart && !(horizon && has(noDarkening)));
        drawPasses(&effect, [&] { drawPart(part); });
    });
}

void ContainerDrawing::drawParts() const {
    VertexBufferContainer* const source = effectSource();
    const bool lit = layoutCode() == twoLightmapsFormat || layoutCode() == horizonFormat;
    const bool twoTextures = layoutCode() == twoTexturesFormat || layoutCode() == lightmapFormat;
    const bool cutsNothingOut = lit || (twoTextures && !source);
    // Mode and setting say the same, until one is changed alone.
    const bool leavesColours = device.depthOnly || device.settings.pass == passStencilOnly.value;
    if (cutsNothingOut && leavesColours) {
        d3d.setTexture(0, nullptr);
        d3d.setRenderState(RS_COLORWRITEENABLE, 0);
        if (markLastPass) d3d.setRenderState(RS_STENCILPASS, STENCILOP_REPLACE);
        forEachPart([&](const ContainerPart& part) { drawPart(part); });
        d3d.setRenderState(RS_COLORWRITEENABLE, 1);
    } else if (lit) {
        drawLitParts();
    } else if (source) {
        forEachPart([&](const ContainerPart& part) { drawPartWithOwnEffect(*source, part); });
    } else {
        forEachPart([&](const ContainerPart& part) { drawPlainPart(part); });
    }
}

// What is drawn later shows through blended parts, but through those of mirrors.
void ContainerDrawing::drawChosenParts() {
    const int chosen = device.settings.partPasses;
    withOpaque = chosen < 2 || chosen == 4;
    withBlended = chosen != 0;
    // Other effects draw solid surfaces, and may put them elsewhere than the vertices are.
    const VertexBufferContainer* source = effectSource();
    const bool isSeenThrough = chosen % 2 != 0 && d3d.renderState(RS_ZWRITEENABLE) &&
                               !device.depthOnly && (!source || source->handsOnAlpha) &&
                               std::ranges::any_of(container.parts, &ContainerPart::blendMode);
    // What mirrors its surroundings is clear whatever its texture.
    const bool barsComeFirst = !has(environmentMapped);
    if (chosen == 5) {
        if (isSeenThrough && barsComeFirst) hideBehindSolidTexels();
        return;
    }
    if (!isSeenThrough) return drawParts();
    if (withOpaque) {
        withBlended = false;
        drawParts();
        withBlended = true;
        withOpaque = false;
    }
    d3d.setRenderState(RS_ZWRITEENABLE, 0);
    drawParts();
    d3d.setRenderState(RS_ZWRITEENABLE, 1);
    if (chosen == 1 || !barsComeFirst) hideBehindSolidTexels();
}

// Their depth alone.
void ContainerDrawing::hideBehindSolidTexels() const {
    const bool comesFirst = device.settings.partPasses == 5;
    const int textureBefore = device.stage0Texture;
    const auto kept = [&](RenderState state) { return std::pair{state, d3d.renderState(state)}; };
    const std::array alphaTest{kept(RS_ALPHATESTENABLE), kept(RS_ALPHAREF), kept(RS_ALPHAFUNC)};
    const auto ownAlpha = has(withAlpha) ? TOP_MODULATE : TOP_SELECTARG1;
    for (const TextureStageState operation : {TSS_COLOROP, TSS_ALPHAOP})
        d3d.setTextureStageState(0, operation, ownAlpha);
    d3d.setTextureStageState(0, TSS_ALPHAARG1, TA_TEXTURE);
    d3d.setTextureStageState(0, TSS_ALPHAARG2, TA_DIFFUSE);
    d3d.setTextureStageState(1, TSS_COLOROP, TOP_DISABLE);
    d3d.setRenderState(RS_COLORWRITEENABLE, 0);
    d3d.setRenderState(RS_ALPHATESTENABLE, 1);
    d3d.setRenderState(RS_ALPHAREF, solidAlpha - 1);
    d3d.setRenderState(RS_ALPHAFUNC, CMP_GREATER);
    forEachPart([&](const ContainerPart& part) {
        if (comesFirst && part.blendMode == additivePart) return; // all behind it shines through
        const int slot = part.texture + device.partTextureBase;
        const GpuTexture* texture = getGpuTexture(device.textureTable, slot);
        if (texture && texture->isClear) return;
        setTextureStage0(device, slot);
        drawPart(part);
    });
    setTextureStage0(device, textureBefore);
    for (const TextureStageState operation : {TSS_COLOROP, TSS_ALPHAOP})
        d3d.setTextureStageState(0, operation, device.stage0ColourOp);
    for (const auto& [state, value] : alphaTest) d3d.setRenderState(state, value);
    d3d.setRenderState(RS_COLORWRITEENABLE, 1);
}

void ContainerDrawing::leaveStages() const {
    d3d.setRenderState(RS_VERTEXBLEND, 0);
    d3d.setTextureStageState(0, TSS_TEXCOORDINDEX, 0);
    d3d.setTextureStageState(1, TSS_TEXCOORDINDEX, 1);
    d3d.setTextureStageState(1, TSS_COLOROP, TOP_DISABLE);
    d3d.setTextureStageState(1, TSS_COLORARG1, TA_TEXTURE);
    d3d.setTextureStageState(1, TSS_COLORARG2, TA_CURRENT);
    d3d.setTextureStageState(1, TSS_ALPHAOP, TOP_DISABLE);
    d3d.setTextureStageState(1, TSS_ALPHAARG1, TA_TEXTURE);
    d3d.setTextureStageState(1, TSS_ALPHAARG2, TA_CURRENT);
}

} // namespace

// White would lean towards one corner, and light that comes from the other would be lost.
int reliefOrFlat(const RenderDevice& device, int slot) {
    return getGpuTexture(device.textureTable, slot) ? slot : flatReliefSlot;
}

void drawCurrentContainer(RenderDevice& device) {
    VertexBufferContainer* const container = device.currentContainer;
    if (!container) return;
    device.frameVertexCount += container->drawVertexCount;
    device.frameTriangleCount += container->drawIndexCount / 3;
    flushQuadBatch(device);

    ContainerDrawing drawing{device, *device.d3dDevice, *container,
                             device.settings.replaceStencilAtEnd != 0};
    Device3d& d3d = drawing.d3d;
    if (device.depthOnly) d3d.setRenderState(RS_COLORWRITEENABLE, 0);
    drawing.bindVertices();
    if (container->drawnByParts)
        drawing.drawChosenParts();
    else if (const VertexBufferContainer* source = drawing.effectSource())
        drawing.drawWithOwnEffect(*source);
    else if (drawing.has(shadowVolume))
        drawing.drawShadowVolume();
    else
        drawing.drawWhole();
    drawing.leaveStages();
    if (device.depthOnly) d3d.setRenderState(RS_COLORWRITEENABLE, 1);
}

} // namespace korvane
