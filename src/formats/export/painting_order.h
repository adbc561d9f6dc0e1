// For drawings in which each triangle is painted over those before it.
#pragma once

#include "formats/export/screen_triangles.h"

namespace korvane {

// The one with the farthest corner comes first, unless it would then be covered by something that
// lies behind it. Where triangles run through each other, or lie over each other in a ring, one of
// them covers too much.
ScreenTriangles inPaintingOrder(ScreenTriangles triangles, PictureSize size);

} // namespace korvane
