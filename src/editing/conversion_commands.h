// Moves the current object, or the selected ones, into the other list, which is edited from then
// on. They keep their place and look, get a name by their new number, and lose their morph frames.
#pragma once

#include "editing/macro_language.h"

namespace korvane {

// One object becomes a room, a selection exterior objects.
Result<void> convertToWorld();

// One object becomes dynamic, a selection fixed.
Result<void> convertToAdded();

MacroWords conversionWords();

} // namespace korvane
