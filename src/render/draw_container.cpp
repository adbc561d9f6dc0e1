#include "render/draw_container.h"

#include <algorithm>

#include "core/matrix_builders.h"
#include "render/container_effects.h"
#include "render/lights.h"
#include "render/primitives.h"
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

int selectTexture(const RenderDevice& device, const ContainerPart& part, int number) {
    return device.partTextureSelector ? device.partTextureSelector(part) : ownTexture(number);
}

// --- Drawing ------------------------------------------------------------------------------------

struct ContainerDrawing {
    RenderDevice& device;
    Device3d& d3d;
    VertexBufferContainer& container;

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

    // An effect that could not be made must not hide what it is for. Only the last pass marks the
    // stencil buffer, so that no surface is darkened twice.
    template <class Draw>
    void drawPasses(DeviceEffect* effect, const Draw& draw) const {
        if (!effect) return draw();
        const int passes = effect->begin();
        for (int i = 0; i < passes; ++i) {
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
            if (blended ? device.settings.drawBlendedParts : device.settings.drawOpaqueParts)
                for (const ContainerPart& part : container.parts)
                    if ((part.blendMode != opaquePart) == blended) draw(part);
    }

    void bindVertices() const;
    void setBlending(const ContainerPart& part) const;

    void setWorld(const BuiltinEffect& effect) const;
    DeviceEffect* prepareEnvironmentMap() const;
    DeviceEffect* prepareTwoTextures() const;

    void drawWhole() const;
    void drawWithOwnEffect(const VertexBufferContainer& source) const;
    void drawShadowVolume() const;

    void leaveStages() const;

    void drawParts() const;
    void drawPlainPart(const ContainerPart& part) const;
    void drawPartWithOwnEffect(VertexBufferContainer& source, const ContainerPart& part) const;
    void drawLitParts() const;
};

void ContainerDrawing::bindVertices() const {
    d3d.setFVF(container.layout.fvf);
    d3d.setStreamSource(container.vertexBuffer);
    d3d.setIndices(container.indexBuffer);

    d3d.setTextureStageState(0, TSS_COLOROP, TOP_MODULATE);
    d3d.setTextureStageState(0, TSS_ALPHAOP, TOP_MODULATE);
    d3d.setTextureStageState(0, TSS_COLORARG1, TA_TEXTURE);
    d3d.setTextureStageState(0, TSS_ALPHAARG1, TA_TEXTURE);
    d3d.setTextureStageState(0, TSS_COLORARG2, TA_DIFFUSE);
    d3d.setTextureStageState(0, TSS_ALPHAARG2, TA_DIFFUSE);
    if (container.layout.uv[0] < 0) d3d.setTexture(0, nullptr);
}

void ContainerDrawing::setBlending(const ContainerPart& part) const {
    d3d.setRenderState(RS_ALPHABLENDENABLE, part.blendMode != opaquePart);
    if (part.blendMode == opaquePart) return;
    d3d.setRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    d3d.setRenderState(RS_DESTBLEND,
                       part.blendMode == additivePart ? BLEND_ONE : BLEND_INVSRCALPHA);
}

void ContainerDrawing::setWorld(const BuiltinEffect& effect) const {
    const Matrix4 view{d3d.transform(TS_VIEW)}, projection{d3d.transform(TS_PROJECTION)};
    effect.effect->setMatrix(effect[P::matWorld], d3d.transform(TS_WORLD));
    effect.effect->setMatrix(effect[P::matViewProj], (view * projection).m);
}

// --- Environment maps and two textures --------------------------------------------------------

DeviceEffect* ContainerDrawing::prepareEnvironmentMap() const {
    const BuiltinEffect* found = findBuiltinEffect(device, environmentEffect);
    if (!found) return nullptr;
    DeviceEffect& effect = *found->effect;

    const Vec3 place = row(Matrix4{d3d.transform(TS_WORLD)}, 3);
    const Vec3 seen = normalizeVec3(place - container.referencePosition);
    const auto fromLight = [&](int light) {
        if (light < 0) return vector({}, 1);
        const Vec3 from =
            transformPointMatrix4(device.renderLights[light].position, device.baseMatrix);
        return vector(normalizeVec3(place - from), 1);
    };
    const int nearest = findNearestLight(device, place);
    const auto [first, second] = container.environmentLights.value_or(
        std::array{nearest, findNearestLightExcept(device, nearest, place)});
    effect.setVector((*found)[P::vecLight], fromLight(first));
    effect.setVector((*found)[P::vecLight2], fromLight(second));
    effect.setVector((*found)[P::ambient], vector(device.ambientColour));
    effect.setVector((*found)[P::posCamera], vector(row(cameraMatrix(device), 3)));
    effect.setMatrix((*found)[P::matLight], buildViewMatrix4({}, -seen, 0).m);
    effect.setTexture((*found)[P::texMap], d3d.texture(1));
    effect.setTexture((*found)[P::texEnvMap], d3d.texture(0));
    setWorld(*found);
    return &effect;
}

DeviceEffect* ContainerDrawing::prepareTwoTextures() const {
    const BuiltinEffect* found = findBuiltinEffect(device, twoTexturesEffect);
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

// Where a volume is closed before the eye. Far from the origin, rounding would push a cap that lies
// close to the near plane through it, and the open volume would darken what is lit.
float volumeCapDepth(const RenderDevice& device) {
    constexpr float leastGap = 0.005f, mostGap = 0.25f, gapPerUnit = 1e-4f;
    const float fromOrigin = lengthVec3(row(cameraMatrix(device), 3));
    return device.nearPlane + std::clamp(fromOrigin * gapPerUnit, leastGap, mostGap);
}

// The plane just behind the near one, turned towards the light.
Vec4 findNearPlane(const RenderDevice& device, Vec3 light) {
    const Matrix4 camera = cameraMatrix(device);
    const Vec3 direction = normalizeVec3(row(camera, 2));
    const Vec3 onPlane = row(camera, 3) + direction * volumeCapDepth(device);
    const Vec3 normal = dotVec3(direction, light - onPlane) < 0 ? -direction : direction;
    return Vec4{normal.x, normal.y, normal.z, -dotVec3(normal, onPlane)};
}

void ContainerDrawing::drawShadowVolume() const {
    if (container.lightIndex < 0 || container.lightIndex > spareLight) return;
    const BuiltinEffect* found = findBuiltinEffect(device, shadowVolumeEffect);
    if (!found) return;
    DeviceEffect& effect = *found->effect;
    const Vec3 light = device.renderLights[container.lightIndex].position;
    const Matrix4 ontoNearPlane =
        planarShadowMatrix4({light.x, light.y, light.z, 1}, findNearPlane(device, light));
    setWorld(*found);
    effect.setMatrix((*found)[P::matView], d3d.transform(TS_VIEW));
    effect.setMatrix((*found)[P::matProjNearPlane], ontoNearPlane.m);
    effect.setVector((*found)[P::light], vector(light));
    effect.setVector((*found)[P::length], vector(Vec3{1, 1, 1} * container.shadowLength));
    effect.setVector((*found)[P::nearDistance], vector(volumeCapDepth(device)));

    const int passes = effect.begin();
    for (int i = 0; i < passes; ++i) {
        effect.pass(i);
        drawAll();
    }
    effect.end();
}

// --- Parts --------------------------------------------------------------------------------------

void ContainerDrawing::drawPlainPart(const ContainerPart& part) const {
    setBlending(part);
    const int colour = part.texture + device.partTextureBase;
    DeviceEffect* effect = nullptr;
    if (layoutCode() == lightmapFormat) {
        d3d.setTexture(0,
                       findLightmapPage(device, selectTexture(device, part, part.lightmapTexture)));
        // A base of -1 shows the light alone.
        setTextureStage1(device, device.partTextureBase == -1 ? textureSlots::noTexture
                                                              : ownTexture(colour));
        effect = prepareTwoTextures();
    } else if (layoutCode() == twoTexturesFormat) {
        setTextureStage0(device, selectTexture(device, part, colour));
        setTextureStage1(device, ownTexture(part.texture2));
        effect = prepareTwoTextures();
    } else if (has(environmentMapped)) {
        setTextureStage1(device, ownTexture(colour));
        if (device.settings.mirrorSecondTexture)
            setTextureStage0(device, ownTexture(part.texture2));
        effect = prepareEnvironmentMap();
    } else {
        setTextureStage0(device, selectTexture(device, part, colour));
        d3d.setRenderState(RS_STENCILPASS, STENCILOP_REPLACE);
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
    setTexture(textureRole, part.texture + device.partTextureBase);
    setTexture(texture2Role, part.texture2);
    setTexture(bumpRole, part.texture + device.bumpTextureOffset);
    drawPasses(source.effect.get(), [&] { drawPart(part); });
}

// Parts with light pages, and those that also have bumps with a horizon.
void ContainerDrawing::drawLitParts() const {
    const bool horizon = layoutCode() == horizonFormat;
    const BuiltinEffect* found =
        findBuiltinEffect(device, horizon ? horizonEffect : lightmapEffect);
    if (!found) return forEachPart([&](const ContainerPart& part) { drawPlainPart(part); });
    DeviceEffect& effect = *found->effect;

    setWorld(*found);
    effect.setVector((*found)[P::eye], vector(row(cameraMatrix(device), 3)));

    forEachPart([&](const ContainerPart& part) {
        if (!horizon && device.partFilter && !device.partFilter(part)) return;
        const auto setPage = [&](P parameter, int page) {
            effect.setTexture((*found)[parameter], findLightmapPage(device, page));
        };
        const auto setSlot = [&](P parameter, int offset) {
            effect.setTexture((*found)[parameter],
                              getSlotD3DTexture(device.textureTable, part.texture + offset));
        };
        setPage(P::tex, selectTexture(device, part, part.lightmapTexture));
        setSlot(P::lightmap, device.partTextureBase);
        setPage(P::vectors, part.lightmapTexture2);
        setSlot(P::bump, device.bumpTextureOffset);
        if (horizon) {
            setSlot(P::displace, device.displaceTextureOffset);
            setSlot(P::horizon, device.horizonTextureOffset);
        }
        effect.setBool((*found)[P::transparent], part.blendMode != opaquePart);
        drawPasses(&effect, [&] { drawPart(part); });
    });
}

void ContainerDrawing::drawParts() const {
    VertexBufferContainer* const source = effectSource();
    const bool lit = layoutCode() == twoLightmapsFormat || layoutCode() == horizonFormat;
    const bool twoTextures = layoutCode() == twoTexturesFormat || layoutCode() == lightmapFormat;
    if (device.depthOnly && (lit || (twoTextures && !source))) { // these cut nothing out
        d3d.setTexture(0, nullptr);
        d3d.setRenderState(RS_STENCILPASS, STENCILOP_REPLACE);
        forEachPart([&](const ContainerPart& part) { drawPart(part); });
    } else if (lit) {
        drawLitParts();
    } else if (source) {
        forEachPart([&](const ContainerPart& part) { drawPartWithOwnEffect(*source, part); });
    } else {
        forEachPart([&](const ContainerPart& part) { drawPlainPart(part); });
    }
}

void ContainerDrawing::leaveStages() const {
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

void drawCurrentContainer(RenderDevice& device) {
    VertexBufferContainer* const container = device.currentContainer;
    if (!container) return;
    flushQuadBatch(device);

    const ContainerDrawing drawing{device, *device.d3dDevice, *container};
    Device3d& d3d = drawing.d3d;
    if (device.depthOnly) d3d.setRenderState(RS_COLORWRITEENABLE, 0);
    drawing.bindVertices();
    if (container->drawnByParts)
        drawing.drawParts();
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
