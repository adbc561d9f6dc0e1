#include "lighting/draw/overlays.h"

#include <algorithm>

#include "lighting/vegetal_shadows.h"
#include "render/container_effects.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

using Overlay = std::unique_ptr<VertexBufferContainer> LitBuffers::*;

// They lie a little off the ground already. Any more, and they are seen through thin walls when one
// looks along it.
void drawOverlays(const SceneImage& image, Overlay overlay) {
    setRenderMode(image.device, depthReadOnly);
    setRenderMode(image.device, slopeDepthBias(1));
    for (const PlacedCell& cell : image.cells)
        if (cell.isInView) drawContainer(image.device, (cell.object->litBuffers.*overlay).get());
    setBaseState(image);
}

} // namespace

void renderVegetalShadowPass(const SceneImage& image) {
    constexpr int halfCovered = 128;
    constexpr float lift = 0.05f;
    RenderDevice& device = image.device;
    if (image.scene.vegetals.empty()) return;
    setBaseState(image);
    Matrix4 lifted;
    translateMatrix4(lifted, image.scene.dayLightDirection * -lift);
    setWorldMatrix(device, lifted);
    setRenderMode(device, alphaTestOn);
    setRenderMode(device, alphaTestReference(halfCovered));
    setRenderMode(device, alphaTestGreater);
    // What glows does so in the shade too.
    const int base = device.partTextureBase;
    if (base == textureSlots::sceneTextures && hasDayShadedTextures(image.scene))
        device.partTextureBase = textureSlots::dayShadedTextures;
    drawOverlays(image, &LitBuffers::vegetalShadow);
    device.partTextureBase = base;
}

void renderLightmapPass(const SceneImage& image) {
    RenderDevice& device = image.device;
    if (std::ranges::none_of(image.cells, [](const PlacedCell& cell) {
            return cell.isInView && cell.object->litBuffers.projectorOverlay;
        }))
        return;
    VertexBufferContainer& effect =
        findSharedEffect(image.scene.sharedEffects, device, EFFECT_SCRIPT_LIGHTMAP);
    setBaseState(image);
    effect.textureParamNames = {};
    effect.textureParamNames[textureRole] = "LightTex";
    setContainerEffectViewProj(effect, "VIEWPROJ");
    setContainerEffectMatrix(effect, "WORLD", {});
    device.effectSourceOverride = &effect;
    drawOverlays(image, &LitBuffers::projectorOverlay);
    device.effectSourceOverride = nullptr;
}

} // namespace korvane
