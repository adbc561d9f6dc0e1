// The column of side panels: its 3D device, and its colour.
#pragma once

#include "platform/result.h"

namespace korvane {

// The column's device, with its textures and its font; it follows the size of the window. The
// reason of a refusal is for the user.
Result<void> openPanelDevice();

void showSidePanels(bool shown); // F2

// Takes the panel colour from the user's desktop.
void adoptDesktopPanelColor();

} // namespace korvane
