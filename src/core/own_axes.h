// Between the axes of the world and those of an object that may be turned.
#pragma once

#include "core/object_geometry.h"

namespace korvane {

// A direction of the world, as the mesh of the object has it.
inline Vec3 inOwnAxes(const Object& object, Vec3 direction) {
    return transformDirectionMatrix4(direction,
                                     setMatrix4Transposed(composePlacement(object).normals));
}
inline Vec3 ownDown(const Object& object) { return inOwnAxes(object, {0, 1, 0}); }

} // namespace korvane
