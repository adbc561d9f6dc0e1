// Draws the particles that a script or a game keeps in `particleEmitters`.
#pragma once

#include "physics/particles.h"
#include "render/render_device.h"

namespace korvane {

// All emitters, after what is opaque: a game calls it after drawLitPicture. Leaves blending off and
// the depth on.
void drawParticleEmitters(RenderDevice& device);

} // namespace korvane
