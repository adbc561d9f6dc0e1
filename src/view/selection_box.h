// The yellow corners around the current item.
#pragma once

#include "modelling/vegetal.h"
#include "render/render_device.h"

namespace korvane {

// A little outside the mesh. Both want the world matrix to be the identity.
void drawSelectionBox(RenderDevice& device, const Object& object, const Matrix4& placement);
void drawVegetalSelection(RenderDevice& device, const Vegetal& vegetal);

} // namespace korvane
