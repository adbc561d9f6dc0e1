#include "view/action_list.h"

#include "editing/undo.h"
#include "editor/editor_state.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "view/overlay_window.h"

namespace korvane {

void drawActionList(RenderDevice& device) {
    if (!editor.actionListShown) return;
    constexpr int firstLine = 26, lineHeight = 8;
    const float width = float(device.width), height = float(device.height);
    const ScreenRect frame{0.8f * width, 0.025f * height, 0.19f * width, 298.7f};
    if (drawOverlayWindow(device, frame, "Action List")) editor.actionListShown = false;

    int y = int(frame.y) + firstLine;
    for (const std::string& label : actionLabels()) {
        drawBitmapText(imageFont, int(frame.x) + 5, y, label, 0.8f, overlayTextColour);
        y += lineHeight;
    }
    setRenderMode(device, depthMode, depthOn);
}

} // namespace korvane
