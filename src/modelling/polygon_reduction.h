// Thins a mesh: edges collapse to their midpoints, each with the two triangles beside it.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Collapses lie apart from one another, so another run reduces further. Borders and the seams of
// the texture stay as they are: weld the object first, so that its faces share their vertices. The
// faces of the result are selected; those beside a collapse have the tag 1. Refused when no edge
// can collapse.
Result<Object> reduceObjectPolygons(const Object& source);

} // namespace korvane
