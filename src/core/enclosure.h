// Whether a mesh surrounds a space, and which of its sides its faces show.
#pragma once

#include "core/object.h"

namespace korvane {

// Also with a few openings, like a room with its doors; a sheet or a landscape does not.
bool enclosesSpace(const Object& object);

// Of a closed mesh. Less than 0 where the faces look inwards.
double volumeOf(const Object& object);
bool facesLookInwards(const Object& object);

// Its near side is left out, as that of a room. A ball looks much the same then.
bool showsItsInside(const Object& object, bool added);

} // namespace korvane
