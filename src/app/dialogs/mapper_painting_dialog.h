// "Mapper Painting": what an object is given before it is painted for the first time.
#pragma once

#include <optional>

#include "editing/picture_commands.h"

namespace korvane {

std::optional<PaintingSetup> askPaintingSetup();

} // namespace korvane
