#include "app/side_panels.h"

#include <algorithm>

#include "app/editor_windows.h"
#include "dialogs/messages.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "platform/desktop.h"
#include "render/render_device.h"
#include "render/render_modes.h"
#include "view/panels/panel_images.h"

namespace korvane {

Result<void> openPanelDevice() {
    panelRenderDevice.window = &windows->userOptionsWindow;
    const auto [width, height] = windows->userOptionsWindow.size();
    if (const auto made = initRenderDevice(panelRenderDevice, width, height); !made) return made;
    setRenderMode(panelRenderDevice, quadBatchOpen);
    return loadPanelImages();
}

void showSidePanels(bool shown) {
    editor.panelsVisible = shown;
    layoutChildWindows();
    if (!shown)
        releaseRenderDevice(panelRenderDevice);
    else if (const auto opened = openPanelDevice(); !opened)
        showMessageDialog(opened.reason());
    editor.paintRequested = true;
}

void adoptDesktopPanelColor() {
    const auto colour = desktopColor();
    if (!colour) return;
    const int red = *colour >> 16 & 255, green = *colour >> 8 & 255, blue = *colour & 255;
    // Labels must stay readable on it.
    const int luminance = (3 * red + 6 * green + blue) / 10;
    const float factor = luminance > 195 ? 195.0f / float(luminance) : 1;
    settings.panelColorR = int(float(red) * factor);
    settings.panelColorG = int(float(green) * factor);
    settings.panelColorB = int(float(blue) * factor);
}

} // namespace korvane
