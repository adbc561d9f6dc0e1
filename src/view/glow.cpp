#include "view/glow.h"

#include "lighting/draw/scene_image.h"
#include "render/four_layer_quad.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "view/editor_view.h"

namespace korvane {
namespace {

// The first off-screen target is that of glass.
constexpr int sharpTarget = firstOffScreenTarget + 1, blurredTarget = firstOffScreenTarget + 2;

constexpr int textureOf(int target) { return firstOffScreenTarget - target - 1; }

void drawGlowingThings(Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    setRenderMode(device, toTarget(sharpTarget));
    clearFrame(device);
    device.partTextureBase = textureSlots::tintedTextures;
    drawEditorView(scene, false);
    device.partTextureBase = textureSlots::sceneTextures;

    // The middle, where the user works, is dazzled less.
    setRenderMode(device, depthOff);
    setRenderMode(device, cullCounterClockwise);
    setRenderMode(device, blendAlpha);
    setTextureStage0(device, textureSlots::halo);
    drawScreenQuadColored(device, wholeTarget(device), {0, 0, 0});
}

void blur(RenderDevice& device, int glowLevel) {
    constexpr int passes = 7;
    const float step = 1.0f / 48 / float(glowLevel);
    setRenderMode(device, toTarget(blurredTarget));
    clearFrame(device);
    setRenderMode(device, blendAdditive);
    setTextureStage0(device, textureOf(sharpTarget));
    const ScreenRect whole = wholeTarget(device);
    for (int i = 0; i < passes; ++i) {
        const float grey = (1 - float(i) / passes) * 0.1f;
        drawFourLayerQuadPs14(device, 0, 0, whole.width, whole.height, float(i) * step,
                              {grey, grey, grey});
    }
}

} // namespace

void drawGlow(Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    if (scene.viewDisplayMode <= 0) return;
    drawGlowingThings(scene);
    blur(device, scene.viewDisplayMode);

    setRenderMode(device, toTarget(mainRenderTarget));
    setTextureStage0(device, textureOf(blurredTarget));
    drawScreenQuad(device, wholeTarget(device));
    setRenderMode(device, stageUntextured);
    setRenderMode(device, blendOff);
    setRenderMode(device, depthOn);
}

} // namespace korvane
