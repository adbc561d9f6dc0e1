#pragma once

#include "platform/result.h"

namespace korvane {

// Grows a new plant. It opens with the numbers of the scene's last one.
Result<void> showVegetationGeneratorDialog();

} // namespace korvane
