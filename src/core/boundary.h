// The boundary of a set of triangles: an edge that two of them hold in opposite directions is
// an inner one, what stays open is the outline, each edge with the winding of its triangle.
#pragma once

#include "core/edge_map.h"

namespace korvane {

// Each edge closes the oldest open one of the opposite direction. Edges without length, which
// a weld leaves behind, belong to neither list.
EdgeSet findBoundary(std::span<const Triangle> triangles);

} // namespace korvane
