#pragma once

#include "platform/result.h"

namespace korvane {

// Runs the script from key to key, and stores where it has put the added objects as their keys.
// Those that it leaves alone keep theirs. Runs inside an undo step.
Result<void> bakeScriptAnimation();

} // namespace korvane
