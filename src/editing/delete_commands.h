// "Delete", and what becomes current after it.
#pragma once

#include "core/vector.h"
#include "editing/macro_language.h"

namespace korvane {

// The current light or plant while those are edited, else the current or the selected objects.
Result<void> deleteSelection();

// By their positions; of equally near ones the first, and -1 when there is none. Objects are those
// of the edited list, and only an added object can be passed over.
int findNearestObjectToPoint(Vec3 point, int skippedAddedObject = -1);
int findNearestVegetal(Vec3 point);

MacroWords deleteWords();

} // namespace korvane
