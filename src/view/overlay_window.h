// The small windows that are drawn inside the 3D view, over the scene.
#pragma once

#include <string_view>

#include "editing/tools/overlay_windows.h"

namespace korvane {

constexpr Colour overlayTextColour{0.75f, 0.75f, 0.75f};

// Shadow, body and title bar; the caller draws the rest, with the depth test off.
void drawOverlayWindow(RenderDevice& device, const OverlayLayout& layout, std::string_view title);

} // namespace korvane
