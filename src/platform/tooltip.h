// The small text of `showTooltip`, at another place than beside the pointer.
#pragma once

#include "platform/window.h"

namespace korvane {

void showTooltip(const std::string& text, PixelPoint fromPointer);

} // namespace korvane
