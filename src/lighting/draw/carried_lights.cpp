#include "lighting/draw/carried_lights.h"

#include <algorithm>

#include "lighting/cell_boxes.h"
#include "lighting/draw/stencil_shadows.h"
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

// Panes take it by an effect of their own.
void addLight(const SceneImage& image, const RenderLight& light, Receivers receivers) {
    RenderDevice& device = image.device;
    const bool onPanes = receivers == Receivers::panes;
    VertexBufferContainer& effect = findSharedEffect(image.scene.sharedEffects, device,
                                                     onPanes ? EFFECT_SCRIPT_TEXBUMPLIGHTDIR_PANES
                                                             : EFFECT_SCRIPT_TEXBUMPLIGHTDIR);
    const float scale = 0.1f * light.attenuation, reach = reachOf(light);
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
    const auto draw = [&](const SceneObject& object, const Matrix4& placement) {
        if (onPanes && !hasPanes(object)) return;
        const FromEye fromEye(*device.d3dDevice);
        setContainerEffectMatrix(effect, "VIEWPROJ", fromEye.viewProjection);
        setContainerEffectMatrix(effect, "WORLD", fromEye.placement(placement));
        drawContainer(device, object.litBuffers.lightDirection.get());
    };

    setRenderMode(device, passStencilTested);
    setRenderMode(device, stencilWhereZero);
    chooseParts(device, receivers);
    device.effectSourceOverride = &effect;
    setContainerEffectScalar(effect, "ScaleDir", 0.1f);
    for (const PlacedCell& cell : image.cells) {
        if (!cell.isInView ||
            lengthVec3(offsetFromBox(light.position, worldBoxOf(*cell.object))) >= reach)
            continue;
        drawAtDepthOf(image, cell, Layer::onSurface);
        draw(*cell.object, cell.placement);
    }
    drawAtTrueDepth(image);

    setRenderMode(device, slopeDepthBias(3));
    setContainerEffectScalar(effect, "ScaleDir", scale);
    for (const PlacedObject& placed : image.added)
        if (image.isInView(placed) &&
            lengthVec3(placed.position - light.position) < reach + placed.radius)
            draw(*placed.object, placed.placement);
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
