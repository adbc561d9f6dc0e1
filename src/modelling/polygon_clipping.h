// Cuts textured polygons along a solid tree, such as the cone from a light through a flat patch.
#pragma once

#include "modelling/face_kd_tree.h"
#include "modelling/solid_tree.h"

namespace korvane {

struct CsgCorner {
    Point3 position;
    double u = 0, v = 0; // follow every cut
};
using CsgPolygon = std::vector<CsgCorner>; // flat and convex

constexpr Point3 placeOfCorner(const CsgCorner& corner) { return corner.position; }
constexpr CsgCorner cornerBetween(const CsgCorner& a, const CsgCorner& b, double t) {
    return {mixPoint3(a.position, b.position, t), a.u + (b.u - a.u) * t, a.v + (b.v - a.v) * t};
}

// The pieces that lie inside the solid, in the winding of the polygons that they come from.
std::vector<CsgPolygon> splitCsgPolygonsLocal(const SolidTree& tree,
                                              std::vector<CsgPolygon> polygons);

// The cone from `light` through the outlines of the group, by the world positions. The normal of
// the group must look at the light: otherwise the solid is everything but the cone.
Result<SolidTree> buildContourQuadsTowardPoint(const Object& object, const FaceGroup& group,
                                               Vec3 light);

// --- For programs on the engine. The modeller calls none of these. ---

// The same, and appends the pieces that lie outside. What lies in a plane of the solid is in front
// of it.
std::vector<CsgPolygon> splitCsgPolygonsLocal(const SolidTree& tree,
                                              std::vector<CsgPolygon> polygons,
                                              std::vector<CsgPolygon>& outside);

// The same for polygons that lie in the world, whose corners keep their places in a mesh.
struct CsgWorldCorner : CsgCorner {
    Point3 localPosition;
};
using CsgWorldPolygon = std::vector<CsgWorldCorner>;

constexpr CsgWorldCorner cornerBetween(const CsgWorldCorner& a, const CsgWorldCorner& b, double t) {
    return {cornerBetween(static_cast<const CsgCorner&>(a), static_cast<const CsgCorner&>(b), t),
            mixPoint3(a.localPosition, b.localPosition, t)};
}

std::vector<CsgWorldPolygon> splitCsgPolygonsWorld(const SolidTree& tree,
                                                   std::vector<CsgWorldPolygon> polygons,
                                                   std::vector<CsgWorldPolygon>& outside);

} // namespace korvane
