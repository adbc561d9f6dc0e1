// Fills flat outlines, holes included, with triangles.
#pragma once

#include <span>
#include <vector>

#include "core/outline.h"
#include "core/point3.h"
#include "modelling/constrained_delaunay.h"

namespace korvane {

// What becomes of a corner that lies on an edge of another outline: the edge is split there, or the
// outlines are refused because the faces beyond the edge know nothing of that corner.
enum class TouchingOutlines { split, refused };

// The edges may stand in any order, and run like those of the faces that look along the normal.
// Appends such faces, as even as the outlines allow. False, with nothing appended and an entry in
// "triangularisation.txt", when the outlines cross or run the wrong way round. Each thread brings
// a `delaunay` of its own.
bool triangulatePolygons(ConstrainedDelaunay& delaunay, std::span<const Point3> positions,
                         std::vector<ConstrainedDelaunay::Edge> edges, Vec3 normal,
                         std::vector<Triangle>& triangles,
                         TouchingOutlines touching = TouchingOutlines::split);

void forgetFailedTriangulations(); // with each new scene

// --- For programs on the engine. The modeller calls none of these. ---

// Where the outlines run that were refused in this scene, up to a thousand of them.
std::vector<std::vector<Point3>> failedTriangulationOutlines();

// One outline without holes, whose points on straight runs are left out. Nothing when it crosses
// itself, runs the wrong way round or encloses nothing.
std::vector<Triangle> triangulateOutline(std::span<const Vec3> positions, Outline outline,
                                         Vec3 normal);

} // namespace korvane
