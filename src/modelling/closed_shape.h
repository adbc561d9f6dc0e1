// The closed shape of a mesh with holes.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// Closed by the planes of its faces, and where a whole side is gone by the end of what remains.
// Nothing for all that is closed, flat or no part of a convex shape.
std::optional<Object> guessSolid(const Object& mesh);

// With a lid on each hole, or else the same. Nothing for what encloses no space, such as a knife.
std::optional<Object> closedShapeOf(const Object& mesh);

} // namespace korvane
