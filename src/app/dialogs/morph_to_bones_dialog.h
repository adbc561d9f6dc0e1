#pragma once

#include "platform/result.h"

namespace korvane {

// Asks before the morph frames of the current world object give it a skeleton.
Result<void> showConvertMorphToBonesDialog();

} // namespace korvane
