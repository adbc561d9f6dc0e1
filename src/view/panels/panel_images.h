// The textures and the font of the panel column.
#pragma once

#include "platform/result.h"

namespace korvane {

constexpr int panelBackgroundSlot = 2; // 0 is white, 1 the title bar

// For a new `panelRenderDevice`, and after the panel colour has changed. The icons of all panels
// are read again.
Result<void> loadPanelImages();

} // namespace korvane
