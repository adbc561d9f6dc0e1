// World objects as the physics takes them.
#pragma once

#include "core/object.h"

namespace korvane {

// The faces of the copy look to where bodies are, whatever the kind of the object.
Object copyForCollision(const Object& worldObject);

} // namespace korvane
