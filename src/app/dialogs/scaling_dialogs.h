// The two commands that are called "Full Scene Scaling".
#pragma once

#include "platform/result.h"

namespace korvane {

Result<void> showSceneScalingDialogs();
Result<void> showMappingScalingDialog();

} // namespace korvane
