// The commands of the "Create" menus.
#pragma once

#include "editing/macro_language.h"
#include "editor/command_id.h"
#include "platform/result.h"

namespace korvane {

// Appends a new world object and makes it the current one; the one before becomes the second, so
// that a boolean can follow. Does nothing while added objects are edited, for an empty bank and for
// ids of other commands. What there is no room for is refused.
Result<void> handlePrimitiveCreationCommand(CommandId id);

// They take the measures from their line, and work in added-object mode too.
MacroWords creationWords();

} // namespace korvane
