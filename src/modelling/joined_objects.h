// Objects that are joined with each other: which ones are, and what one of them gives up.
#pragma once

#include <vector>

#include "modelling/box_tree.h"
#include "modelling/object_solids.h"

namespace korvane {

// Around the solid of an object, which has not to be made for that, or else around its mesh.
Box3 reachOf(const Object& object);

// Whether two objects are joined in the place of the tool: one is open to the other there, and no
// wall of theirs stands between.
bool areJoinedWithin(const Object& tool, const Object& a, const Object& b);

// The numbers of those among the others with which the object is joined in the place of the tool,
// one by way of the other.
std::vector<size_t> findJoinedWithin(const Object& tool, const Object& object,
                                     const std::vector<const Object*>& others);

// Of objects that are joined with one that has got another shape: without what that has given up.
// Else all would still claim it, and the next room that is joined with them would be cut there.
std::vector<SharedSolid> solidsBeside(const std::vector<const Object*>& neighbours,
                                      const Object& before, const SharedSolid& after);

} // namespace korvane
