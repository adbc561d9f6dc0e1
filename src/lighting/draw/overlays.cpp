#include "lighting/draw/overlays.h"

#include <algorithm>

#include "lighting/vegetal_shadows.h"
#include "render/container_effects.h"
#include "render/from_eye.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

using Overlay = std::unique_ptr<VertexBufferContainer> LitBuffers::*;

bool isInView(std::span<const PlacedCell> cells, Overlay overlay) {
    return std::ranges::any_of(cells, [&](const PlacedCell& cell) {
        return cell.isInView && cell.object->litBuffers.*overlay;
    });
}

void drawOverlays(const SceneImage& image, std::span<const PlacedCell> cells, Overlay overlay,
                  Receivers receivers) {
    RenderDevice& device = image.device;
    chooseParts(device, receivers);
    setRenderMode(device, depthReadOnly);
    for (const PlacedCell& cell : cells) {
        VertexBufferContainer* const container = (cell.object->litBuffers.*overlay).get();
        if (!cell.isInView || !container) continue;
        setWorldMatrix(device, cell.placement);
        drawAtDepthOf(image, cell, Layer::onSurface);
        if (VertexBufferContainer* const effect = device.effectSourceOverride) {
            const FromEye fromEye(*device.d3dDevice);
            setContainerEffectMatrix(*effect, "VIEWPROJ", fromEye.viewProjection);
            setContainerEffectMatrix(*effect, "WORLD", fromEye.placement(cell.placement));
        }
        drawContainer(device, container);
    }
    drawAtTrueDepth(image);
    setBaseState(image);
}

} // namespace

void renderVegetalShadowPass(const SceneImage& image, std::span<const PlacedCell> cells,
                             Receivers receivers) {
    constexpr int halfCovered = 128;
    RenderDevice& device = image.device;
    // Shadows go with the last plant, and not only with the next lighting.
    if (image.scene.vegetals.empty() || !isInView(cells, &LitBuffers::vegetalShadow)) return;
    setBaseState(image);
    setRenderMode(device, alphaTestOn);
    setRenderMode(device, alphaTestReference(halfCovered));
    setRenderMode(device, alphaTestGreater);
    // What glows does so in the shade too.
    const int base = device.partTextureBase;
    if (base == textureSlots::sceneTextures && hasDayShadedTextures(image.scene))
        device.partTextureBase = textureSlots::dayShadedTextures;
    drawOverlays(image, cells, &LitBuffers::vegetalShadow, receivers);
    device.partTextureBase = base;
}

void renderLightmapPass(const SceneImage& image, std::span<const PlacedCell> cells,
                        Receivers receivers) {
    if (!isInView(cells, &LitBuffers::projectorOverlay)) return;
    RenderDevice& device = image.device;
    VertexBufferContainer& effect =
        findSharedEffect(image.scene.sharedEffects, device, EFFECT_SCRIPT_LIGHTMAP);
    setBaseState(image);
    effect.textureParamNames = {};
    effect.textureParamNames[textureRole] = "LightTex";
    device.effectSourceOverride = &effect;
    drawOverlays(image, cells, &LitBuffers::projectorOverlay, receivers);
    device.effectSourceOverride = nullptr;
}

} // namespace korvane
