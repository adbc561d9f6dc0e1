// Whether a mesh surrounds a space, and which of its sides its faces show.
#pragma once

#include "core/object.h"

namespace korvane {

// Also with a few openings, like a room with its doors; a sheet or a landscape does not.
bool enclosesSpace(const Object& object);

// By the sign of its volume.
bool facesLookInwards(const Object& object);

// Its near side is left out, as that of a room. A ball looks much the same then.
bool showsItsInside(const Object& object, bool added);

} // namespace korvane
