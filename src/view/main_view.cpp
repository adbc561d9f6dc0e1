#include "view/main_view.h"

#include <utility>

#include "core/matrix_builders.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "editor/playback.h"
#include "player/player.h"
#include "render/colour.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/fog.h"
#include "scene/scene.h"
#include "scene/scene_device.h"
#include "script_api/scene_builtins.h"
#include "view/action_list.h"
#include "view/editor_view.h"
#include "view/glow.h"
#include "view/ground_grid.h"
#include "view/mapping_window.h"
#include "view/metaball_preview.h"
#include "view/object_buffers.h"
#include "view/panels/panel_column.h"
#include "view/panels/panel_icons.h"
#include "view/play_overlays.h"
#include "view/rubber_band.h"
#include "view/spray_window.h"
#include "view/view_message.h"
#include "view/wallpaper.h"

namespace korvane {
namespace {

void drawBackdrop(RenderDevice& device) {
    setRenderMode(device, toTarget(mainRenderTarget));
    setViewportFull(device);
    setRenderMode(device, depthOn);
    clearFrame(device, packColour(0.2f, 0.2f, 0.25f));
    setRenderMode(device, depthOff);
    setRenderMode(device, stageUntextured);
    drawBackgroundImage(device);
    setRenderMode(device, depthOn);
}

void setCamera(RenderDevice& device) {
    device.nearPlane = sceneNearPlane * closeUpScale();
    setPerspectiveProjection(device);
    editor.renderWorldMatrix =
        buildViewMatrix4(editor.cameraEye, editor.cameraTarget - editor.cameraEye, 0);
    setViewMatrix(device, editor.renderWorldMatrix);
}

void paintView(Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    // Others work on the objects meanwhile.
    const bool busy = editor.lightingDone != lightingIdle || editor.pluginRunning;
    if (beginRenderFrame(device)) {
        if (!busy) {
            stepAnimationPlayback();
            placeCamera();
            refreshObjectsForView(scene);
            updateMetaballPreview(scene);
        }
        drawBackdrop(device);
        setCamera(device);
        // The sky covers it, but where a wall of fog hides the sky.
        const bool isGridCovered = !busy && isSkyShown() && !fog.fogEnabled;
        if (!isGridCovered && (!editor.animationPlayState || editor.scriptRenderParams.showGrid))
            drawGroundGrid(scene);
        if (!busy) {
            drawEditorView(scene);
            drawGlow(scene);
            ScriptPicture::drawKept();
            drawMappingWindow(device);
            drawActionList(device);
            drawSprayWindow(device);
            drawRubberBand(device);
            drawLasso(device);
            if (!playback.exporting) drawViewMessage(device);
        }
    } else if (device.d3dDevice && device.d3dDevice->testCooperativeLevel() == DeviceStatus::ok) {
        editor.paintRequested = true; // it has just come back
    }
    endRenderFrame(device);
    presentRenderFrame(device);
}

} // namespace

void paintMainView() {
    if (std::exchange(editor.panelIconsReloadRequest, false))
        for (int i = 0; i < panelList.count(); ++i) releasePanelIconTextures(*panelList.at(i));

    // The panels take their clicks as they are laid out.
    if (editor.lightingDone == lightingIdle && editor.panelsVisible) paintPanelColumn();
    paintView(theScene);
    recordShownFrame();
    editor.frameTimeStep = getFrameTimeFactor(editor.frameClock);
}

void releaseMainView() { freeBackgroundImage(theRenderDevice); }

} // namespace korvane
