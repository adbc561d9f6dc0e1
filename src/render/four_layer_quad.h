// The glow of bright places: a picture laid over itself, shifted towards four corners.
#pragma once

#include "render/primitives.h"

namespace korvane {

// The sum of four windows of the texture on stage 0, in the given colour. `shift` is how much each
// window leaves out, 0 to 1 of the texture. The caller sets the blending.
void drawFourLayerQuadPs14(RenderDevice& device, float x, float y, float width, float height,
                           float shift, Colour colour);

} // namespace korvane
