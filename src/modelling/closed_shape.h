// The closed shape of a mesh with holes.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// With a lid on each hole. Nothing for what encloses no space, such as a knife.
std::optional<Object> closedShapeOf(const Object& mesh);

} // namespace korvane
