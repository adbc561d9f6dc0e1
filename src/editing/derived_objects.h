// New objects that are made from what the scene already holds.
#pragma once

#include "editing/macro_language.h"
#include "modelling/height_field.h"

namespace korvane {

Result<void> appendAsCurrentWorldObject(Object object);

// The copy of one object lies a unit lower and becomes current. Those of a multiple selection lie
// on their originals, which stay selected.
Result<void> duplicateObjects();

// A small added box that marks the place of the current object.
Result<void> createTagObject();

// A world object from the bump map of a texture, which it wears. It becomes current.
Result<void> createObjectFromBumpMap(int texture, const HeightFieldShape& shape);

// Replaces all metaballs by their surface, and empties the history of edits.
Result<void> compileMetaballs(int divisions);

MacroWords duplicateWords();

} // namespace korvane
