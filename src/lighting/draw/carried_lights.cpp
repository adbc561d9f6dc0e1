#include "lighting/draw/carried_lights.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "lighting/cell_boxes.h"
#include "lighting/draw/lit_faces.h"
#include "lighting/draw/stencil_shadows.h"
#include "platform/parallel.h"
#include "render/container_effects.h"
#include "render/frame.h"
#include "render/from_eye.h"
#include "render/lights.h"
#include "render/render_modes.h"

namespace korvane {
namespace {

constexpr float farthestCaster = 8;

// Along a surface its spot is 5 / attenuation wide to each side. Straight ahead it only fades.
float reachOf(const RenderLight& light) { return std::max(5 / light.attenuation, light.range); }

void drawVolumes(const SceneImage& image, Vec3 light) {
    for (const PlacedObject& caster : image.added) {
        const SceneObject& object = *caster.object;
        if (caster.castsShadow && object.litBuffers.shadow &&
            lengthVec3(caster.position - light) < farthestCaster)
            drawShadowVolume(image.device, *object.litBuffers.shadow, caster.placement, spareLight);
    }
}

bool hasPanes(const SceneObject& object) {
    return hasBlendedParts(object.litBuffers.lightDirection.get());
}

struct Receiver {
    const SceneObject& object;
    const Matrix4& placement;
    const PlacedCell* cell = nullptr;   // none for added objects
    std::vector<ContainerPart> parts{}; // that take light
};

std::vector<Receiver> findReceivers(const SceneImage& image, const RenderLight& light,
                                    bool onPanes) {
    const float reach = reachOf(light);
    std::vector<Receiver> found;
    const auto add = [&](const SceneObject& object, const Matrix4& placement,
                         const PlacedCell* cell) {
        if (object.litBuffers.lightDirection && (!onPanes || hasPanes(object)))
            found.push_back({object, placement, cell});
    };
    for (const PlacedCell& cell : image.cells)
        if (cell.isInView &&
            lengthVec3(offsetFromBox(light.position, worldBoxOf(*cell.object))) < reach)
            add(*cell.object, cell.placement, &cell);
    for (const PlacedObject& placed : image.added)
        if (image.isInView(placed) &&
            lengthVec3(placed.position - light.position) < reach + placed.radius)
            add(*placed.object, placed.placement, nullptr);

    const auto findParts = [&](size_t begin, size_t end) {
        for (Receiver& receiver : std::span(found).subspan(begin, end - begin)) {
            const VertexBufferContainer& container = *receiver.object.litBuffers.lightDirection;
            receiver.parts = image.spotsFade ? partsInReach(container, receiver.placement, light)
                                             : container.parts;
        }
    };
    constexpr size_t grain = 16;
    parallelForRanges(found.size(), grain, findParts);
    return found;
}

void addLight(const SceneImage& image, const RenderLight& light, Receivers receivers) {
    RenderDevice& device = image.device;
    VertexBufferContainer& effect =
        findSharedEffect(image.scene.sharedEffects, device, EFFECT_SCRIPT_TEXBUMPLIGHTDIR);
    const float scale = 0.1f * light.attenuation;
    effect.textureParamNames = {};
    effect.textureParamNames[textureRole] = "Tex";
    effect.textureParamNames[bumpRole] = "Bump";
    setContainerEffectTexture(effect, "Diff", textureSlots::bumpFalloff);
    setContainerEffectTexture(effect, "Vects", textureSlots::bumpVectors);
    setContainerEffectVector3(effect, "Light", FromEye(*device.d3dDevice).place(light.position));
    setContainerEffectVector3(effect, "Color", light.colour);
    setContainerEffectScalar(effect, "Attenuation", strengthOf(light.attenuation));
    setContainerEffectScalar(effect, "Scale", scale);
    setContainerEffectScalar(effect, "MinW", 0);

    setRenderMode(device, passStencilTested);
    setRenderMode(device, stencilWhereZero);
    chooseParts(device, receivers);
    device.effectSourceOverride = &effect;
    for (Receiver& receiver : findReceivers(image, light, receivers == Receivers::panes)) {
        if (receiver.parts.empty()) continue;
        if (receiver.cell) {
            drawAtDepthOf(image, *receiver.cell, Layer::onSurface);
        } else {
            drawAtTrueDepth(image);
            setRenderMode(device, slopeDepthBias(3));
        }
        const FromEye fromEye(*device.d3dDevice);
        setContainerEffectScalar(effect, "ScaleDir", receiver.cell ? 0.1f : scale);
        setContainerEffectMatrix(effect, "VIEWPROJ", fromEye.viewProjection);
        setContainerEffectMatrix(effect, "WORLD", fromEye.placement(receiver.placement));
        VertexBufferContainer& container = *receiver.object.litBuffers.lightDirection;
        std::swap(container.parts, receiver.parts);
        drawContainer(device, &container);
        std::swap(container.parts, receiver.parts);
    }
    drawAtTrueDepth(image);
    device.effectSourceOverride = nullptr;
}

} // namespace

void renderBumpPass(const SceneImage& image, Receivers receivers, bool withShadows) {
    constexpr float range = 50;
    const auto showsPanes = [](const auto& placed) { return hasPanes(*placed.object); };
    if (receivers == Receivers::panes && std::ranges::none_of(image.cells, showsPanes) &&
        std::ranges::none_of(image.added, showsPanes))
        return;
    RenderDevice& device = image.device;
    for (const PlacedObject& carrier : image.added) {
        const SceneObject& object = *carrier.object;
        if (!(object.lightAttenuation > 0)) continue;
        setPointLight(device, spareLight,
                      transformPointMatrix4(object.lightPosition, carrier.placement),
                      object.lightColour, object.lightAttenuation, range);
        const RenderLight& light = device.renderLights[spareLight];
        if (!isPointInViewFrustum(image.frustum, light.position, reachOf(light))) continue;
        if (withShadows) drawVolumes(image, light.position);
        addLight(image, light, receivers);
        setBaseState(image);
        clearStencil(device);
    }
}

} // namespace korvane
