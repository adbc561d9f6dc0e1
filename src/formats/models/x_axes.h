#pragma once

#include "core/vector.h"

namespace korvane {

// X files are left-handed with y up. Faces and v are as a model has them.
constexpr Vec3 swapModelAndXAxes(Vec3 p) { return {p.x, p.y, -p.z}; }

} // namespace korvane
