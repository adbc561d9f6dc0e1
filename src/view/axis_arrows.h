// The three arrows at the current item: x red, y green, z blue.
#pragma once

#include "render/render_device.h"

namespace korvane {

void drawAxisArrows(RenderDevice& device, const Matrix4& placement);

} // namespace korvane
