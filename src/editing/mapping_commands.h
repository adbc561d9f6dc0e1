// Commands that give objects their texture coordinates.
#pragma once

#include "core/object.h"
#include "editing/macro_language.h"
#include "modelling/texture_mapping.h"

namespace korvane {

// With one of the mappers of modelling/texture_mapping.h: the current object or the selected ones.
Result<void> mapObjects(void (*mapper)(Object&));
Result<void> mapObjectsAsSeen(void (*mapper)(Object&, SeenSide));

// The same automatically; several added objects are left alone.
Result<void> mapAutomatically();
Result<void> autoMapAllWorldObjects();

// From the second object onto the current one.
Result<void> projectMapping();

MacroWords mappingWords();

} // namespace korvane
