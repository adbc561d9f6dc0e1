// Soft balls that melt into one shape: their fields add up, and the surface lies where the sum
// equals a level. It is found by marching tetrahedra, five to a cell.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

struct Metaball {
    Vec3 centre;
    float strength = 1;    // the field is this divided by the squared distance
    bool negative = false; // takes its field away instead: it carves
};

struct MetaballSet {
    std::vector<Metaball> balls;
    float isoLevel = 0.5f;
    float epsilon = 1e-6f; // how near the field at a vertex comes to the level
    float cellSize = 2.75f;

    // The surface, looking outwards, with smooth normals. It stands at the middle of its vertices.
    Object output;
};

// Builds the surface. A cell finds nothing of a ball that slips between its corners, so it should
// not exceed 1.15 times the smallest radius, sqrt(strength / isoLevel). What is too fine for one
// mesh is refused, and the output stays as it was. The result is the number of cells in the grid
// around all balls; most of them are never looked at.
Result<int64_t> polygonizeMetaballs(MetaballSet& set);

// Of length 1, towards the lower field.
Vec3 computeMetaballNormal(const MetaballSet& set, Vec3 point);

// --- For programs on the engine. The modeller calls none of these. ---

float evaluateMetaballField(const MetaballSet& set, Vec3 point);

// Where the surface passes between two points; one of them when it does not. Who knows the field at
// them saves its sum.
Vec3 findMetaballSurfacePoint(const MetaballSet& set, Vec3 from, Vec3 to, float fieldFrom = -1,
                              float fieldTo = -1);

} // namespace korvane
