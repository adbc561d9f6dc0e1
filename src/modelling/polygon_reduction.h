// Thins a mesh: edges collapse to their midpoints, each with the two triangles beside it.
// Edges go in their order; none is weighed by what its loss would show.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// Collapses lie apart from one another, so another run reduces further. Borders and the seams of
// the texture stay as they are: weld the object first, so that its faces share their vertices. The
// faces of the result are selected; those beside a collapse have the tag 1. Refused when no edge
// can collapse.
Result<Object> reduceObjectPolygons(const Object& source);

// --- For programs on the engine. The modeller calls none of these. ---

// The first edge of `face` that `other` holds the other way round: 0 from its corner A to B, 1 from
// B to C, 2 from C to A; -1 when they share none.
int findSharedEdge(const Face& face, const Face& other);

} // namespace korvane
