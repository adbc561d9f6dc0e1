// The direction of the day light is set by looking along it.
#pragma once

#include "platform/result.h"

namespace korvane {

void setDayLightFromCamera();
void turnCameraToDayLight();

// One direction can be put aside while others are tried.
void backupDayLightVector();
Result<void> restoreDayLightVector();

} // namespace korvane
