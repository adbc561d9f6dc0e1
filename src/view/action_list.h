// The window over the view that lists what Undo would take back, the next step first.
#pragma once

#include "render/render_device.h"

namespace korvane {

// Nothing unless `editor.actionListShown` is set.
void drawActionList(RenderDevice& device);

} // namespace korvane
