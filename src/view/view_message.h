// The text of `showViewMessage`, at the bottom of the view, or above what a
// script has written there.
#pragma once

#include "render/render_device.h"

namespace korvane {

void drawViewMessage(RenderDevice& device);

} // namespace korvane
