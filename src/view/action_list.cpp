#include "view/action_list.h"

#include <algorithm>
#include <string>
#include <vector>

#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "platform/formatted.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "view/overlay_window.h"

namespace korvane {

void drawActionList(RenderDevice& device) {
    if (!editor.actionListShown) return;
    constexpr int firstLine = 26, lineHeight = 8; // the most steps just fit into the window
    const ScreenRect frame = actionListLayout().frame;
    drawOverlayWindow(device, actionListLayout(), "Action List");

    std::vector<std::string> labels = actionLabels();
    std::ranges::reverse(labels);
    const int dabs = editor.texturePaintingMode ? paintStepCount(currentPaintTarget()) : 0;
    if (dabs > 0) labels.push_back(formatted("spray: %d", dabs));
    int y = int(frame.y) + firstLine;
    for (const std::string& label : labels) {
        drawBitmapText(imageFont, int(frame.x) + 5, y, label, 0.8f, overlayTextColour);
        y += lineHeight;
    }
    setRenderMode(device, depthOn);
}

} // namespace korvane
