// The current object turns with the pointer until a button is pressed.
#pragma once

#include "editing/tools/pointer.h"
#include "platform/result.h"

namespace korvane {

Result<void> startFreeRotation();
bool isFreeRotationActive();
void runFreeRotation(const PointerTurn& pointer);

} // namespace korvane
