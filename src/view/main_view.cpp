#include "view/main_view.h"

#include "render/frame.h"
#include "render/primitives.h"
#include "scene/editor_state.h"
#include "view/panel_column.h"

namespace korvane {
namespace {

constexpr Colour background{0.2f, 0.2f, 0.25f, 1};

void paintView(RenderDevice& device) {
    if (beginRenderFrame(device)) {
        clearFrame(device);
        drawScreenQuad(device, {0, 0, float(device.width), float(device.height)}, background);
    }
    endRenderFrame(device);
    presentRenderFrame(device);
}

} // namespace

void paintMainView() {
    if (editor.panelsVisible && editor.lightingDone == 0) paintPanelColumn();
    paintView(theRenderDevice);
    editor.frameTimeStep = getFrameTimeFactor(editor.frameClock);
}

} // namespace korvane
