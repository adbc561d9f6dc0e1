// Objects that are joined with each other: which ones are, and what one of them gives up.
#pragma once

#include <vector>

#include "modelling/object_solids.h"

namespace korvane {

// The numbers of those among the others with which the object is joined in the place of the tool,
// one by way of the other.
std::vector<size_t> findJoinedWithin(const Object& tool, const Object& object,
                                     const std::vector<const Object*>& others);

// Whether the tool was cut out of the object already, alone or together with the others: all of its
// faces are walls of theirs.
bool linesAHole(const Object& tool, const Object& object, const std::vector<const Object*>& others);

// Of objects that are joined with one that has got another shape: without what that has given up.
// Else all would still claim it, and the next room that is joined with them would be cut there.
std::vector<SharedSolid> solidsBeside(const std::vector<const Object*>& neighbours,
                                      const Object& before, const Object& after);

} // namespace korvane
