// Whether two objects of a scene share a place.
#pragma once

#include "core/object.h"

namespace korvane {

// True when a vertex of one lies closer than 0.1 to one of the other. World positions and world
// boxes must be up to date. Two walls that meet between their corners do not touch.
bool objectsTouch(const Object& a, const Object& b);

} // namespace korvane
