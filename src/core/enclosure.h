// Whether a mesh surrounds a space, and which of its sides its faces show.
#pragma once

#include "core/object.h"

namespace korvane {

// Also with a few openings, like a room with its doors; a sheet or a landscape does not.
bool enclosesSpace(const Object& object);

// By the sign of its volume.
bool facesLookInwards(const Object& object);

// The way out through its openings, in the axes of the object, as long as their share of its area.
// Nearly 0 for a closed mesh.
Vec3 openingOf(const Object& object);

} // namespace korvane
