// Outlines: closed lists of vertex indices, whose last vertex connects back to the first. The
// outer boundaries of a region and its holes are outlines alike.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "core/edge_set.h"
#include "core/vector.h"

namespace korvane {

using Outline = std::vector<uint32_t>;

// Joins the open edges of a region, as `findBoundary` gives them, to outlines. Each begins with the
// first edge that is left; where several edges go on from a vertex, the first of them does. A walk
// that does not come back is no outline and is left out.
std::vector<Outline> traceOutlines(std::span<const EdgeEntry> openEdges);

// Removes repeated points, points on a straight run, and the tips where the outline doubles back.
void cleanOutlineCollinear(Outline& outline, std::span<const Vec3> positions);

// --- For programs on the engine. The modeller calls none of these. ---

// Walks from the outline's vertex at `position` over a bridge to the hole's vertex at `start`,
// once around the hole, and back.
void spliceHoleIntoOutline(Outline& outline, size_t position, const Outline& hole, size_t start);

// As cleanOutlineCollinear, but the points on straight runs stay.
void cleanOutlineSpikes(Outline& outline, std::span<const Vec3> positions);

} // namespace korvane
