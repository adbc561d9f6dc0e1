// The bank commands that ask before they run. Places count from 0.
#pragma once

#include "platform/result.h"

namespace korvane {

Result<void> showBankDetailsDialog(int place);
Result<void> showBankGridDialog(int place);

// Then offers to make the tiles one mirror, as for a sheet of water.
Result<void> askAndReplaceByBankGrid();

} // namespace korvane
