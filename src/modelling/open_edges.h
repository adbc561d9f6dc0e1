// Where surfaces that belong together end in the open: the slits and holes of a level.
#pragma once

#include <vector>

#include "core/object.h"
#include "modelling/box_tree.h"

namespace korvane {

// Around the edges along which the objects are open, all together, as far as they touch the given
// box; boxes are those of `boxOf`. What is narrower than the `distanceEpsilon` counts as closed,
// and so does what the user has opened, and the rims of objects that keep their holes.
std::vector<Box3> findOpenPlaces(const std::vector<const Object*>& objects, const Box3& within);

} // namespace korvane
