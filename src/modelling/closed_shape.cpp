#include "modelling/closed_shape.h"

#include <algorithm>
#include <cmath>

#include "core/enclosure.h"
#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/directed_edges.h"
#include "modelling/hole_lids.h"
#include "modelling/joined_mesh.h"
#include "modelling/object_solids.h"
#include "modelling/rebuild.h"
#include "modelling/solid_tree.h"

namespace korvane {
namespace {

constexpr double mostRounding = 0.025; // beyond, single precision leaves no shape to close
constexpr size_t mostWalls = 100;

using Polyhedron = std::vector<SolidPolygon>; // convex, with its fronts inwards

// The planes of the faces, the largest first. Nothing unless the whole mesh lies on the side to
// which each of them looks: then it is a part of a convex room.
std::vector<SolidBspNode> findWalls(const JoinedMesh& mesh, const std::vector<Point3>& points,
                                    double tolerance) {
    std::vector<std::pair<double, SolidBspNode>> faces;
    for (const auto& [a, b, c] : mesh.faces) {
        const Point3 area = crossPoint3(points[b] - points[a], points[c] - points[a]);
        const double size = lengthPoint3(area);
        if (size < precisionEpsilons.distanceEpsilon) continue;
        const Point3 outwards = area * (1 / size);
        faces.push_back({size, {outwards, -dotPoint3(outwards, points[a])}});
    }
    std::ranges::stable_sort(faces, std::greater(), [](const auto& face) { return face.first; });
    std::vector<SolidBspNode> walls;
    for (const auto& face : faces) {
        const SolidBspNode& wall = face.second;
        const auto isSame = [&](const SolidBspNode& other) {
            return dotPoint3(other.normal, wall.normal) > 1 - 1e-6 &&
                   std::abs(other.distance - wall.distance) < 10 * tolerance;
        };
        if (std::ranges::any_of(walls, isSame)) continue;
        const auto isBeyond = [&](Point3 p) { return wall.heightOf(p) > 10 * tolerance; };
        if (std::ranges::any_of(points, isBeyond) || walls.size() == mostWalls) return {};
        walls.push_back(wall);
    }
    return walls;
}

// Around the points. Its sides are parallel to the largest wall, and to the
// longest edge there is around a hole. Nothing when the points are flat.
Polyhedron boxAlong(const SolidBspNode& wall, const std::vector<DirectedEdge>& rims,
                    const std::vector<Point3>& points, double tolerance) {
    Point3 along;
    for (const auto& [a, b] : rims) {
        const Point3 edge = points[b] - points[a];
        const Point3 inPlane = edge - wall.normal * dotPoint3(edge, wall.normal);
        if (lengthPoint3(inPlane) > lengthPoint3(along)) along = inPlane;
    }
    std::array<Point3, 3> axes;
    axes[0] = wall.normal;
    axes[1] = normalizePoint3(along);
    axes[2] = crossPoint3(axes[0], axes[1]);
    std::array<double, 3> low, high;
    for (int k = 0; k < 3; ++k) {
        const auto [least, most] =
            std::ranges::minmax(points, {}, [&](Point3 p) { return dotPoint3(axes[k], p); });
        low[k] = dotPoint3(axes[k], least);
        high[k] = dotPoint3(axes[k], most);
        if (high[k] - low[k] < 4 * tolerance) return {};
    }
    const auto corner = [&](int number) {
        Point3 place;
        for (int k = 0; k < 3; ++k) place = place + axes[k] * (number >> k & 1 ? high[k] : low[k]);
        return place;
    };
    Polyhedron box;
    for (const std::array<int, 4>& side : {std::array{0, 2, 3, 1},
                                           {4, 5, 7, 6},
                                           {0, 1, 5, 4},
                                           {2, 6, 7, 3},
                                           {0, 4, 6, 2},
                                           {1, 3, 7, 5}})
        box.push_back({corner(side[0]), corner(side[1]), corner(side[2]), corner(side[3])});
    return box;
}

// Cuts off what lies in front of the wall, and closes the cut.
void cutOff(Polyhedron& solid, const SolidBspNode& wall) {
    SolidPolygon rim;
    Polyhedron rest;
    bool isCut = false;
    for (const SolidPolygon& polygon : solid) {
        SolidPolygon behind = splitPolygon(polygon, wall).back;
        isCut = isCut || sideOfPolygon(polygon, wall) != PolygonSide::back;
        if (behind.empty()) continue;
        for (const Point3 p : behind)
            if (std::abs(wall.heightOf(p)) <= planeTolerance) rim.push_back(p);
        rest.push_back(std::move(behind));
    }
    if (!isCut || rim.size() < 3) return;
    Point3 middle;
    for (const Point3 p : rim) middle = middle + p * (1.0 / double(rim.size()));
    const Point3 u = normalizePoint3(rim[0] - middle), v = crossPoint3(wall.normal, u);
    const auto angle = [&](Point3 p) {
        return std::atan2(dotPoint3(p - middle, v), dotPoint3(p - middle, u));
    };
    std::ranges::sort(rim, {}, angle);
    const auto isSame = [](Point3 p, Point3 q) { return lengthPoint3(p - q) < planeTolerance; };
    rim.erase(std::unique(rim.begin(), rim.end(), isSame), rim.end());
    while (rim.size() > 1 && isSame(rim.front(), rim.back())) rim.pop_back();
    if (rim.size() >= 3) rest.push_back(std::move(rim));
    solid = std::move(rest);
}

// Of a part of a convex shape, which may be open.
bool looksIntoItself(const Object& mesh) {
    const Point3 middle = toPoint3(computeVertexCentroid(mesh));
    double volume = 0;
    for (const Face& face : mesh.faces) {
        const auto corner = [&](int k) {
            return toPoint3(mesh.corner(face, k).localPosition) - middle;
        };
        volume += dotPoint3(corner(0), crossPoint3(corner(1), corner(2)));
    }
    return volume > 0;
}

} // namespace

std::optional<Object> guessSolid(const Object& room) {
    const double tolerance = roundingOf(room);
    if (tolerance > mostRounding) return std::nullopt;
    if (!looksIntoItself(room)) {
        Object turned = bareMesh(room);
        turned.position = room.position;
        flipObjectFaces(turned, false);
        if (!looksIntoItself(turned)) return std::nullopt; // flat
        std::optional<Object> guess = guessSolid(turned);
        if (guess) flipObjectFaces(*guess, true);
        return guess;
    }
    const JoinedMesh mesh(room, float(tolerance));
    const std::vector<DirectedEdge> rims = findOpenEdges(mesh.faces, mesh.vertexAt.size());
    if (rims.empty()) return std::nullopt;
    std::vector<Point3> points;
    for (const uint32_t vertex : mesh.vertexAt)
        points.push_back(toPoint3(room.vertices[vertex].localPosition));
    const std::vector<SolidBspNode> walls = findWalls(mesh, points, tolerance);
    if (walls.empty()) return std::nullopt;
    Polyhedron solid = boxAlong(walls[0], rims, points, tolerance);
    if (solid.empty()) return std::nullopt;
    for (const SolidBspNode& wall : walls) cutOff(solid, wall);

    Object closed;
    for (const SolidPolygon& polygon : solid) {
        const uint32_t first = closed.vertexCount();
        for (const Point3 p : polygon) closed.vertices.push_back({.localPosition = toVec3(p)});
        for (uint32_t k = 2; k < polygon.size(); ++k)
            closed.faces.push_back({.indices = {first, first + k - 1, first + k}});
    }
    Object plain = optimizeObject(closed);
    if (!isClosed(plain)) return std::nullopt;
    return plain;
}

std::optional<Object> closedShapeOf(const Object& mesh) {
    constexpr double crack = 0.01; // part of the area
    std::optional<Object> closed =
        withHolesClosed(mesh, mesh.solid ? HUGE_VAL : crack * areaOf(mesh));
    if (closed) closed = mergedMesh(*closed);
    if (closed && isClosed(*closed) && enclosesSpace(*closed)) return closed;
    return guessSolid(mesh);
}

} // namespace korvane
