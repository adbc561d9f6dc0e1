// A tool is cut out of an object: a pillar out of a room, a window out of a house. What is left of
// it lines the hole.
#pragma once

#include "modelling/booleans.h"
#include "modelling/combination.h"

namespace korvane {

// The object is a in the pieces, and the tool b. The others are cut, too: the tool keeps what lies
// in any of them.
Result<BooleanPieces> cutOut(const Object& object, const Object& tool,
                             const std::vector<const Object*>& others);

} // namespace korvane
