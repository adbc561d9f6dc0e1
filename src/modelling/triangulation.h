// Fills flat outlines, holes included, with triangles.
#pragma once

#include <span>
#include <vector>

#include "core/edge_map.h"
#include "core/outline.h"

namespace korvane {

// Points on a straight run between their neighbours can go, unless another mesh has a corner there.
enum class StraightPoints { drop, keep };

struct Triangulation {
    std::vector<Triangle> triangles;  // indices of the points, all facing along the normal
    bool triangulationFailed = false; // outlines that cross: no triangles
};

// Outlines may run either way round and stand in any order: what an odd number of them encloses is
// filled. The triangles are as even as the outlines allow. Safe to call from several threads.
Triangulation triangulatePolygons(std::span<const Vec3> positions,
                                  std::span<const Outline> outlines, Vec3 normal,
                                  StraightPoints straight = StraightPoints::drop);

} // namespace korvane
