// Edges with a direction, as the outlines of faces and the borders of meshes have them.
#pragma once

#include "modelling/constrained_delaunay.h"

namespace korvane {

using DirectedEdge = ConstrainedDelaunay::Edge;

// Takes out edges without length, and pairs that run both ways: those lie inside.
void cancelOpposites(std::vector<DirectedEdge>& edges);

// What remains of the edges of all faces that way; none for a closed mesh. Takes little time when
// they are few.
std::vector<DirectedEdge> findOpenEdges(std::span<const Triangle> faces, size_t pointCount);

// Like `ConstrainedDelaunay::fill`, for an outline whose points may have been moved by `slack`, so
// that it crosses or touches itself here and there. Slivers about as thin take those places up.
bool fillFrayedOutline(ConstrainedDelaunay& delaunay, std::span<const PlanePoint> points,
                       std::vector<DirectedEdge> edges, double slack,
                       std::vector<Triangle>& triangles);

} // namespace korvane
