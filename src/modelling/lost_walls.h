// What a mesh lacks of its solid: the walls that others have made needless, and those that the user
// has opened.
#pragma once

#include <vector>

#include "modelling/placed_solids.h"

namespace korvane {

// The object as it was before it was combined with others, but for its openings.
Object withLostWalls(const Object& object);

// The solid of an object, with what that lacks because of others that go, and not because of those
// that stay, as openings. They are found when somebody needs them: most are never asked for.
SharedSolid withOpeningsOf(const std::vector<const Object*>& gone, const Object& object,
                           const std::vector<const Object*>& staying);

// For files that do not tell it: whether neither of two joined objects has left what the other one
// makes needless.
bool areJoined(const Object& a, const Object& b);

} // namespace korvane
