#include "view/play_overlays.h"

#include "editor/editor_state.h"
#include "modelling/primitives.h"
#include "render/bitmap_font.h"
#include "render/draw_container.h"
#include "render/object_containers.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"

namespace korvane {
namespace {

VertexBufferContainer& skyDomeContainer() {
    static VertexBufferContainer sky;
    if (sky.indexCount == 0)
        if (const auto mesh = buildSkySphereMesh(500, 32, false))
            buildContainerFromObject(sky, withColour | withUv | uvFromVertices, *mesh);
    return sky;
}

} // namespace

void drawSkyDome(RenderDevice& device, bool mainPass, bool isMirrored) {
    if (!editor.animationPlayState || !editor.scriptRenderParams.drawEnvironment) return;
    Matrix4 upsideDown;
    rotateMatrix4EulerDegrees(upsideDown, {0, 0, 180});
    setWorldMatrix(device, upsideDown);
    setRenderMode(device, isMirrored ? cullClockwise : cullCounterClockwise);
    setTextureStage0(device, mainPass ? textureSlots::sky : textureSlots::skyWithoutScene);
    device.currentContainer = &skyDomeContainer();
    drawCurrentContainer(device);
    setWorldMatrix(device, {});
}

int drawPlayTexts() {
    const ScriptRenderParams& params = editor.scriptRenderParams;
    if (!editor.animationPlayState || !params.showInfos) return 0;
    drawBitmapText(trueTypeFont, 10, 0, ">PLAY", 0.5f, {});
    drawBitmapText(trueTypeFont, 10, 30, params.single ? "(single)" : "(looping)", 0.35f, {});
    return 60;
}

} // namespace korvane
