// Rounds a mesh to a ball.
#pragma once

#include "core/object.h"

namespace korvane {

// Every vertex moves straight away from the local origin, as far out as the farthest one lies. One
// at the origin itself stays there. The normals stay as they were.
Object spherifyObject(const Object& source);

} // namespace korvane
