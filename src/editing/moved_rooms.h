// Rooms that were joined and then moved, sized or deleted leave the level open. With the next join
// they get the walls back that they need.
#pragma once

#include "editing/edit_objects.h"

namespace korvane {

// Before a join: marks the rooms at which the level has opened since the last one, whatever did
// it, and tells whether there are any.
bool lookForOpenings();

void noteWhereRoomsStand();

// Before joined objects go, or faces of one: who joins a box through a wall and deletes it wants
// the window. Else a neighbour would close it with walls of its own. There may be one object that
// is to take their place.
void keepHolesBeside(const std::vector<const Object*>& gone, const Object* successor);
void keepHolesBesideFaces(const SceneObject& from, const Object& deleted);

} // namespace korvane
