// The origin of an object, about which it turns.
#pragma once

#include "core/object.h"

namespace korvane {

// To a place in the object's own axes, while the mesh stays where it is in the world. Far away the
// position is rounded; the mesh follows by as much as it has really moved.
void movePivotTo(Object& object, Vec3 place);

} // namespace korvane
