// Lays one object over another, as a road over hills.
#pragma once

#include "core/object.h"

namespace korvane {

// Each vertex moves along the world's y axis to the top of the ground: one from above stops
// `distance` short of it, the others land on it. A vertex without ground within 100 units stays.
// Returns whether any found ground. Uses all cores.
bool drapeObject(Object& object, const Object& ground, float distance);

} // namespace korvane
