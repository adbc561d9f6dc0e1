// A tool is cut out of an object: a pillar out of a room, a window out of a house. What is left of
// it lines the hole.
#pragma once

#include "modelling/booleans.h"
#include "modelling/combination.h"

namespace korvane {

// The plan tells which of the two is a in the pieces. The others are cut, too: the tool keeps what
// lies in any of them.
Result<BooleanPieces> cutOut(const Object& object, const Object& tool, const Plan& plan,
                             const std::vector<const Object*>& others);

} // namespace korvane
