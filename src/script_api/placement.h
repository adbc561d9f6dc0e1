#pragma once

#include "core/matrix4.h"
#include "core/vector.h"

namespace korvane {

// Its `position`, or where the physics has taken it. The object must exist.
Vec3 placeOfAddedObject(int number);

// From where this picture will be seen: the camera may keep to what its LOOP has moved.
Matrix4 viewOfThisPicture();

} // namespace korvane
