// For scene files of older programs. They have the solids of objects, but not what opened them.
#pragma once

#include <vector>

#include "core/object.h"

namespace korvane {

// Who was joined with whom, or cut out of whom, can still be seen as long as nobody has moved
// since. For objects that all have solids.
void recallJoins(const std::vector<Object*>& objects);

} // namespace korvane
