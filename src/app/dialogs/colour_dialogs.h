// The colours of the scene's light. The lit scene shows them after its next lighting.
#pragma once

#include "platform/result.h"

namespace korvane {

Result<void> showAmbientColourDialog();
Result<void> showDayLightColourDialog();
Result<void> showLightColourDialog(); // of the lights that are placed from now on

// Colour and attenuation of the current light.
Result<void> showLightParametersDialog();
Refusal needsLamp(); // what an edit of it says when there is none

} // namespace korvane
