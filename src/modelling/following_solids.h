// Has the solid of an object follow when its mesh gets another shape.
#pragma once

#include "modelling/object_solids.h"

namespace korvane {

// After an edit that makes the mesh anew, such as "Bevel". False when no closed shape fits: then
// the object still has the solid that it had, which is to go.
bool refitSolid(Object& object, const Object& before, bool isBevel = false);

// Vertices that move may do so many times, as in a drag, and only where they end counts. So their
// object is kept as it was at first, and the solid is worked out when somebody asks for it. Its
// mesh is empty then when no closed shape fits.
std::shared_ptr<const Object> shapeBeforeMove(const Object& object);
void letSolidFollow(Object& object, std::shared_ptr<const Object> before);

} // namespace korvane
