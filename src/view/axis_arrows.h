// The three arrows at the current item: x red, y green, z blue.
#pragma once

#include "render/render_device.h"

namespace korvane {

void drawAxisArrows(RenderDevice& device, const Matrix4& placement, float scale);

// Unlit, from `from` towards `to`; the size does not depend on their distance. Leaves the world
// matrix at the identity.
void drawDirectionArrow(RenderDevice& device, Vec3 from, Vec3 to, float size, int texture);

} // namespace korvane
