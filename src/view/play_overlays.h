// What the view shows only while the scene plays, each by its switch.
#pragma once

#include "render/render_device.h"

namespace korvane {

bool isSkyShown();

// The glow takes another picture of the environment than the main pass.
void drawSkyDome(RenderDevice& device, bool mainPass, bool isMirrored = false);

// Gives the height at which the next line of text may stand.
int drawPlayTexts();

} // namespace korvane
