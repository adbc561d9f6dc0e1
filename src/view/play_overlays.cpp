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

// The far wall of a fog hides the sky only when it is nearer than this. In a mirror the sky lies
// behind the level, and before the far plane: the mirror itself may be far away.
constexpr float skyRadius = 500, mirroredSkyRadius = 50000;

VertexBufferContainer& skyDomeContainer() {
    static VertexBufferContainer sky;
    if (sky.indexCount == 0)
        if (const auto mesh = buildSkySphereMesh(1, 32, false))
            buildContainerFromObject(sky, withColour | withUv | uvFromVertices, *mesh);
    return sky;
}

} // namespace

bool isSkyShown() { return editor.animationPlayState && editor.scriptRenderParams.drawEnvironment; }

void drawSkyDome(RenderDevice& device, bool mainPass, bool isMirrored) {
    if (!isSkyShown()) return;
    // Upside down around the eye, wherever that goes; in a mirror, around its image.
    const float radius = isMirrored ? mirroredSkyRadius : skyRadius;
    Matrix4 placement;
    scaleMatrix4(placement, {-radius, -radius, radius});
    translateMatrix4(placement, transformPointMatrix4(editor.cameraEye, device.baseMatrix));
    setWorldMatrix(device, placement);
    setRenderMode(device, isMirrored ? cullClockwise : cullCounterClockwise);
    setTextureStage0(device, mainPass ? textureSlots::sky : textureSlots::skyWithoutScene);
    device.currentContainer = &skyDomeContainer();
    if (!isMirrored) setRenderMode(device, depthReadOnly); // what stands farther away is seen
    drawCurrentContainer(device);
    setRenderMode(device, depthOn);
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
