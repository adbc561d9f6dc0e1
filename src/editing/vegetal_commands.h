// Commands for plants.
#pragma once

#include "modelling/vegetal.h"
#include "platform/result.h"

namespace korvane {

const Vegetal* currentVegetal(); // null outside the plants' edit mode

// Where the current plant or object stands, or else at the origin.
Result<void> createVegetal(const VegetalParams& params);

VegetalParams paramsOfLastPlant(); // to go on from, also when Undo has just taken it back

// For the tool that places copies: the current plant, or none outside the plants' edit mode.
void getVegetalToPose();

// Trunk and branches of the current plant become world objects, one a level; it keeps its leaves.
Result<void> detachLeaves();

} // namespace korvane
