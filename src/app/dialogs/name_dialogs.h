// Dialogs that find, give and list the names of objects.
#pragma once

#include "platform/result.h"

namespace korvane {

Result<void> showWorldByNameDialog();
Result<void> showAddedByNameDialog();
Result<void> showAddedByScriptDialog();

Result<void> showObjectNamesDialog();

// All objects, the added ones with their property texts.
void showPropsListDialog();

} // namespace korvane
