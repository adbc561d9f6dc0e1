// The two dialogs that read a model file and take what the user picks from it.
#pragma once

#include <functional>
#include <string>

#include "platform/result.h"

namespace korvane {

Result<void> showMeshImporterDialog();
Result<void> showBankImporterDialog(int place);

// Runs an import into the scene. Shows what it has to tell and which objects are new, for the
// current object stays; hands a refusal on.
Result<void> importAndTell(const std::function<Result<std::string>()>& import);

} // namespace korvane
