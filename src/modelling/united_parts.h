// Merged bodies that stand in each other, or merged rooms, as one surface.
#pragma once

#include <optional>

#include "core/object.h"

namespace korvane {

// Without what lies within another part of the mesh. Nothing for a mesh of one part, with holes or
// hollows, or of more faces than are quickly united; and for joined objects, which have a solid.
std::optional<Object> withPartsUnited(const Object& object);

} // namespace korvane
