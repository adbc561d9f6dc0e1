// The picture that the user may put behind the 3D view.
#pragma once

#include "render/render_device.h"

namespace korvane {

// Fills the whole picture. Reads the file of the settings when that is another one than before; a
// missing file leaves the view plain.
void drawBackgroundImage(RenderDevice& device);

void freeBackgroundImage(RenderDevice& device);

} // namespace korvane
