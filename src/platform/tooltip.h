// Small texts over the windows, for more than `showTooltip` beside the pointer.
#pragma once

#include "platform/window.h"

namespace korvane {

void showTooltip(const std::string& text, PixelPoint fromPointer);

// Shown when the pointer rests on this area of a window. Empty for none.
void setAreaTip(const Window& area, const std::string& text);

} // namespace korvane
