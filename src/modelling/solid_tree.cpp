#include "modelling/solid_tree.h"

#include <algorithm>

#include "core/object_geometry.h"

namespace korvane {
namespace {

constexpr size_t maxNodes = 1'500'000; // takes about a second

// The direction from the largest triangle is more exact than the normal that comes with it.
SolidBspNode planeOf(const SolidBspRegion& region) {
    SolidBspNode plane;
    double largest = 0;
    for (const auto& [a, b, c] : region.triangles) {
        const Point3 normal = crossPoint3(toPoint3(c) - toPoint3(a), toPoint3(b) - toPoint3(a));
        const double area = lengthPoint3(normal);
        if (!(area > largest)) continue;
        largest = area;
        const double side = dotPoint3(normal, toPoint3(region.normal)) < 0 ? -1 : 1;
        plane.normal = normal * (side / area);
        plane.distance = -dotPoint3(plane.normal, toPoint3(a));
    }
    return plane;
}

} // namespace

PolygonSide sideOfPolygon(const SolidPolygon& polygon, const SolidBspNode& plane) {
    bool hasFront = false, hasBack = false;
    for (const Point3& corner : polygon) {
        const double height = plane.heightOf(corner);
        hasFront |= height > planeTolerance;
        hasBack |= height < -planeTolerance;
    }
    if (hasFront) return hasBack ? PolygonSide::both : PolygonSide::front;
    return hasBack ? PolygonSide::back : PolygonSide::inPlane;
}

std::vector<SolidBspNode> sidesOf(std::span<const Point3> polygon, Point3 normal) {
    Point3 middle;
    for (const Point3 p : polygon) middle = middle + p * (1.0 / double(polygon.size()));
    std::vector<SolidBspNode> sides;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Point3 from = polygon[i], along = polygon[(i + 1) % polygon.size()] - from;
        Point3 outwards = normalizePoint3(crossPoint3(normal, along));
        if (dotPoint3(outwards, middle - from) > 0) outwards = outwards * -1;
        sides.push_back({outwards, -dotPoint3(outwards, from)});
    }
    return sides;
}

Result<SolidTree> buildSolidTreeNodes(const std::vector<SolidBspRegion>& regions) {
    std::vector<SolidBspNode> planes;
    std::vector<SolidFacet> all;
    for (const SolidBspRegion& region : regions) {
        const SolidBspNode plane = planeOf(region);
        if (lengthPoint3(plane.normal) == 0) continue;
        for (const auto& [a, b, c] : region.triangles)
            all.push_back({{toPoint3(a), toPoint3(b), toPoint3(c)}, uint32_t(planes.size())});
        planes.push_back(plane);
    }
    return buildSolidTreeOfFacets(planes, std::move(all));
}

// With a list of its own in place of recursion: a convex solid is a chain as deep as it has planes.
Result<SolidTree> buildSolidTreeOfFacets(const std::vector<SolidBspNode>& planes,
                                         std::vector<SolidFacet> facets) {
    struct Cell {
        std::vector<SolidFacet> facets;
        int32_t parent;
        bool isFront;
    };
    SolidTree tree;
    std::vector<Cell> cells;
    if (!facets.empty()) cells.push_back({std::move(facets), -1, false});
    while (!cells.empty()) {
        Cell cell = std::move(cells.back());
        cells.pop_back();
        if (tree.size() == maxNodes) return refused("Its faces cross each other too often.");
        const int32_t number = int32_t(tree.size());
        if (cell.parent >= 0) {
            SolidBspNode& parent = tree[cell.parent];
            (cell.isFront ? parent.childA : parent.childB) = number;
        }
        const uint32_t own = cell.facets[0].plane;
        const SolidBspNode plane = planes[own];
        tree.push_back(plane);
        Cell front{{}, number, true}, back{{}, number, false};
        back.facets.reserve(cell.facets.size());
        for (SolidFacet& facet : cell.facets) {
            // Also what rounding has lifted off it: that would bring the same plane again for ever.
            if (facet.plane == own) continue;
            const PolygonSide side = sideOfPolygon(facet.polygon, plane);
            if (side == PolygonSide::both) {
                SplitPolygon parts = splitPolygon(facet.polygon, plane);
                front.facets.push_back({std::move(parts.front), facet.plane});
                back.facets.push_back({std::move(parts.back), facet.plane});
            } else if (side != PolygonSide::inPlane) {
                (side == PolygonSide::front ? front : back).facets.push_back(std::move(facet));
            }
        }
        if (!front.facets.empty()) cells.push_back(std::move(front));
        if (!back.facets.empty()) cells.push_back(std::move(back));
    }
    return tree;
}

Result<SolidTree> buildSolidTreeForObject(const Object& object, float normalScale) {
    const Matrix4 placement = composePlacement(object).positions;
    std::vector<SolidBspRegion> regions;
    regions.reserve(object.faces.size());
    for (const Face& face : object.faces) {
        if (face.tag != 0) continue;
        std::array<Vec3, 3> corners;
        for (int k = 0; k < 3; ++k)
            corners[k] = transformPointMatrix4(object.corner(face, k).localPosition, placement);
        const Vec3 normal = crossVec3(corners[2] - corners[0], corners[1] - corners[0]);
        regions.push_back({normal * normalScale, {corners}});
    }
    return buildSolidTreeNodes(regions);
}

bool isPointInsideSolidTree(const SolidTree& tree, Vec3 point) {
    int32_t node = tree.empty() ? outsideLeaf : 0;
    while (node >= 0)
        node = tree[node].heightOf(toPoint3(point)) > -planeTolerance ? tree[node].childA
                                                                      : tree[node].childB;
    return node == insideLeaf;
}

} // namespace korvane
