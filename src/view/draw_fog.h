// The fog of the playing scene. Nothing is drawn while it is off.
#pragma once

#include "render/render_device.h"

namespace korvane {

// Before any object: the far wall of the fog, which hides all that lies behind it.
void drawFogBackdrop(RenderDevice& device);

// After all objects: each veils what is farther away than itself.
void drawFogLayers(RenderDevice& device);

} // namespace korvane
