// Partitions space by the planes of a surface, so that a point is found to lie inside or outside it
// in a few steps.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "core/object.h"
#include "core/point3.h"
#include "core/precision.h"
#include "platform/result.h"

namespace korvane {

// Children below 0 are leaves.
constexpr int32_t outsideLeaf = -1;
constexpr int32_t insideLeaf = -2;

struct SolidBspNode {
    Point3 normal;
    double distance = 0;
    int32_t childA = outsideLeaf; // in front of the plane, where `normal` points
    int32_t childB = insideLeaf;  // behind it

    double heightOf(Point3 p) const { return dotPoint3(normal, p) + distance; }
};

// The first node is the root. A tree without nodes has nothing inside.
using SolidTree = std::vector<SolidBspNode>;

// Triangles that lie in one plane.
struct SolidBspRegion {
    Vec3 normal; // to the outside
    std::vector<std::array<Vec3, 3>> triangles;
};

// The surface need not be closed: an open face stands for the half-space behind it. Refused are
// faces that cross each other so often that the tree would fill the memory.
Result<SolidTree> buildSolidTreeNodes(const std::vector<SolidBspRegion>& regions);

// This and the next are offered to programs built on the engine; the modeller calls neither.
// Of the world positions. `normalScale` is 1 when the normals look outwards, -1 when they look into
// the shape. Faces with a tag are left out.
Result<SolidTree> buildSolidTreeForObject(const Object& object, float normalScale);

// A point on the surface is outside.
bool isPointInsideSolidTree(const SolidTree& tree, Vec3 point);

// A flat convex polygon, and its parts on both sides of a plane. Corners that nearly lie on the
// plane belong to both; a polygon that lies in the plane as a whole has no parts. A corner may
// carry more than its place, when it has the two functions below.
using SolidPolygon = std::vector<Point3>;
constexpr Point3 placeOfCorner(Point3 corner) { return corner; }
constexpr Point3 cornerBetween(Point3 a, Point3 b, double t) { return mixPoint3(a, b, t); }

// The planes that stand on the sides of a flat convex polygon, and look away from it.
std::vector<SolidBspNode> sidesOf(std::span<const Point3> polygon, Point3 normal);

constexpr double planeTolerance = precisionEpsilons.weldEpsilon;

template <class Corner>
struct PolygonParts {
    std::vector<Corner> front, back;
};
using SplitPolygon = PolygonParts<Point3>;

template <class Corner>
PolygonParts<Corner> splitPolygon(const std::vector<Corner>& polygon, const SolidBspNode& plane,
                                  double tolerance = planeTolerance) {
    PolygonParts<Corner> parts;
    bool hasFront = false, hasBack = false;
    const size_t count = polygon.size();
    double height = plane.heightOf(placeOfCorner(polygon[count - 1]));
    for (size_t i = 0; i < count; ++i) {
        const double last = height;
        height = plane.heightOf(placeOfCorner(polygon[i]));
        if ((last > tolerance && height < -tolerance) ||
            (last < -tolerance && height > tolerance)) {
            // From the front end to the back end, whichever way the polygon runs: its neighbour
            // gets the same point.
            const Corner& from = polygon[(i + count - 1) % count];
            const Corner cut = last > 0 ? cornerBetween(from, polygon[i], last / (last - height))
                                        : cornerBetween(polygon[i], from, height / (height - last));
            parts.front.push_back(cut);
            parts.back.push_back(cut);
        }
        if (height > -tolerance) parts.front.push_back(polygon[i]);
        if (height < tolerance) parts.back.push_back(polygon[i]);
        hasFront = hasFront || height > tolerance;
        hasBack = hasBack || height < -tolerance;
    }
    if (!hasFront) parts.front.clear();
    if (!hasBack) parts.back.clear();
    return parts;
}

// Which parts there would be. Most polygons need no split.
enum class PolygonSide { inPlane, front, back, both };
PolygonSide sideOfPolygon(const SolidPolygon& polygon, const SolidBspNode& plane);

// A tree of polygons whose planes are known more exactly than their corners would tell.
struct SolidFacet {
    SolidPolygon polygon;
    uint32_t plane = 0; // its number
};
Result<SolidTree> buildSolidTreeOfFacets(const std::vector<SolidBspNode>& planes,
                                         std::vector<SolidFacet> facets);

} // namespace korvane
