// The small windows that are drawn inside the 3D view, over the scene.
#pragma once

#include <string_view>

#include "render/primitives.h"

namespace korvane {

constexpr Colour overlayTextColour{0.75f, 0.75f, 0.75f};

// Shadow, body and title bar; the caller draws the rest, with the depth test off. True when a click
// on the close box was taken.
bool drawOverlayWindow(RenderDevice& device, const ScreenRect& frame, std::string_view title);

} // namespace korvane
