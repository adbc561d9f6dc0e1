#pragma once

#include "platform/result.h"

namespace korvane {

// Ties one vertex of the current world object to a bone, both given by their numbers.
Result<void> showPokeIndicesDialog();

} // namespace korvane
