// The window "Mapping Edition": the selected faces of the current object, laid out on their
// texture.
#pragma once

#include "render/render_device.h"

namespace korvane {

void drawMappingWindow(RenderDevice& device);

} // namespace korvane
