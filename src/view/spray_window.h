// The window "Spray Colors", in which the painter chooses a colour or a height.
#pragma once

#include "render/render_device.h"

namespace korvane {

void drawSprayWindow(RenderDevice& device);

} // namespace korvane
