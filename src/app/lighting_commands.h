// The commands that light the open scene.
#pragma once

#include "platform/result.h"

namespace korvane {

// Opens "Lighting and Shadows", or leaves the lit view.
Result<void> toggleLighting();

// The current world object of a lit view.
Result<void> relightCurrentObject();

void toggleDisplacementMapping();

} // namespace korvane
