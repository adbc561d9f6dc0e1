// The planes of an object, of which the first is its mirror, lie in its own frame: they go where it
// goes.
#pragma once

#include "core/object.h"

namespace korvane {

constexpr Vec3 normalOf(Vec4 plane) { return {plane.x, plane.y, plane.z}; }

Vec4 planeInWorld(const Object& object, Vec4 plane);
Vec4 planeOnObject(const Object& object, Vec4 worldPlane);

} // namespace korvane
