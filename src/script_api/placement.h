#pragma once

#include "core/vector.h"

namespace korvane {

// Its `position`, or where the physics has taken it. The object must exist.
Vec3 placeOfAddedObject(int number);

} // namespace korvane
