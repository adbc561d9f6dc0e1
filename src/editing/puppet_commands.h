// Other objects in place of the current world object, made from its bones. `place` is one of the
// four of the bank.
#pragma once

#include "platform/result.h"

namespace korvane {

// One object along each link of the pivot nodes: a box, or the bank's object stretched to fit.
Result<void> replaceSkinByStickPuppet();
Result<void> replaceSkinByBankPuppet(int place);

// The pivot nodes stay, and each new vertex has the bones of the nearest old one.
Result<void> replaceMeshByBankObject(int place);

// The only world object becomes a row of objects, one in the pose of each key up to the current.
Result<void> createMorphList();

} // namespace korvane
