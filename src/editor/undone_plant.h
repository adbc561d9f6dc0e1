// The numbers of the plant that Undo took back last, to be corrected. They go with the scene.
#pragma once

#include <optional>

#include "modelling/vegetal.h"

namespace korvane {

inline std::optional<VegetalParams> undonePlant;

} // namespace korvane
