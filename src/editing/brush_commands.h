// What the keys and the panel "Mapper/Painting" do for the painter.
#pragma once

#include "platform/result.h"

namespace korvane {

// By one step, 1 or -1, within their limits.
void changeBrushRadius(int direction);
void changeBrushStrength(int direction);

// The bump map that was painted last.
Result<void> smoothPaintedBumpMap();

} // namespace korvane
