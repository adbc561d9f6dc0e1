// Removes the faces that have no area to speak of.
#pragma once

#include "core/object.h"

namespace korvane {

// Flat regions are triangulated anew before and after, so the result has no morph frames. It may
// have no face at all.
Object eliminateDegenerateFaces(const Object& source);

} // namespace korvane
