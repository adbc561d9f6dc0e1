// Every dialog of the modeller opens here.
#pragma once

#include "platform/dialog.h"

namespace korvane {

// Returns what the procedure ended the dialog with. A dialog may open another one.
int showModalDialog(const DialogTemplate& dialog, const DialogProcedure& procedure);

} // namespace korvane
