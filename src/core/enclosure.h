// Whether a mesh surrounds a space, and which of its sides its faces show.
#pragma once

#include "core/object.h"

namespace korvane {

// Also with a few openings, like a room with its doors; a sheet or a landscape does not.
bool enclosesSpace(const Object& object);

// By the sign of its volume.
bool facesLookInwards(const Object& object);

} // namespace korvane
