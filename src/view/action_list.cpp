#include "view/action_list.h"

#include <string>
#include <vector>

#include "editing/undo.h"
#include "editor/editor_state.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "view/overlay_window.h"

namespace korvane {

void drawActionList(RenderDevice& device) {
    if (!editor.actionListShown) return;
    constexpr int firstLine = 26, lineHeight = 8; // the most steps just fit into the window
    const ScreenRect frame = actionListLayout().frame;
    drawOverlayWindow(device, actionListLayout(), "Action List");

    int y = int(frame.y) + firstLine;
    const std::vector<std::string> newestFirst = actionLabels();
    for (auto label = newestFirst.rbegin(); label != newestFirst.rend(); ++label) {
        drawBitmapText(imageFont, int(frame.x) + 5, y, *label, 0.8f, overlayTextColour);
        y += lineHeight;
    }
    setRenderMode(device, depthOn);
}

} // namespace korvane
