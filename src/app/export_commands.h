// Models, pictures and movies of the open scene.
#pragma once

#include "editor/command_id.h"
#include "platform/result.h"

namespace korvane {

// Asks for the file and writes it. A recording of the view only begins here.
Result<void> runExportCommand(CommandId id);

} // namespace korvane
