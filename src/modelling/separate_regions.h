// Gives every flat, evenly textured region of a mesh vertices of its own.
#pragma once

#include "core/object.h"

namespace korvane {

// The faces come region by region and carry its number, from 1 on, as their tag.
Object separateCoplanarRegions(const Object& source);

} // namespace korvane
