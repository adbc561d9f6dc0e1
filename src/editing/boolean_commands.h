// Combines the current and the second world object as solids. Each is replaced by its piece, and
// goes when nothing of it remains; modelling/booleans.h tells what their kinds make of it. Nothing
// happens in a multiple selection, and objects with morph frames are refused.
#pragma once

#include "editing/macro_language.h"

namespace korvane {

// While ghosts are on, both pieces go on cutting as the solids that they were.
Result<void> addBoolean();
Result<void> subBoolean();

// What of the current object lies inside the second becomes a new object. The second stays whole.
Result<void> splitBoolean();

// Whether an operand has so many faces that the user is asked first.
bool isBooleanHeavy();

MacroWords booleanWords();

} // namespace korvane
