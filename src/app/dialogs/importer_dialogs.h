// The two dialogs that read a model file and take what the user picks from it.
#pragma once

#include <string>

#include "platform/result.h"

namespace korvane {

Result<void> showMeshImporterDialog();
Result<void> showBankImporterDialog(int place);

// Shows what an import that was done has to tell, and hands a refusal on.
Result<void> reportImport(const Result<std::string>& imported);

} // namespace korvane
