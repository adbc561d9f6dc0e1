// What a command on two objects says when there are no two.
#pragma once

#include "dialogs/messages.h"

namespace korvane {

inline Refusal needsObjectPair() {
    return nothingToDo("This takes two world objects: the current one, and the one before it.");
}

} // namespace korvane
