// The particles of the playing scene.
#pragma once

#include "render/render_device.h"

namespace korvane {

// All emitters, after what is opaque. Leaves blending off and the depth on.
void drawParticleEmitters(RenderDevice& device);

} // namespace korvane
