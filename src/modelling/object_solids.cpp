#include "modelling/object_solids.h"

#include <algorithm>
#include <cmath>

#include "core/flip.h"
#include "core/object_kinds.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "modelling/booleans.h"
#include "modelling/rebuild.h"
#include "modelling/solid_mesh.h"
#include "modelling/solid_tree.h"

namespace korvane {
namespace {

double farthestCornerOf(const Object& object) {
    double farthest = 0;
    for (const Vertex& vertex : object.vertices)
        for (int axis = 0; axis < 3; ++axis)
            farthest = std::max(farthest, double(std::abs(vertex.localPosition[axis])));
    return farthest;
}

// Of corners in single precision that were computed in another place.
double roundingAt(double distance) {
    return std::max(double(precisionEpsilons.weldEpsilon), 2.5e-7 * distance);
}

bool isClosed(const Object& object, double tolerance) {
    const JoinedMesh mesh(object, float(tolerance));
    return findOpenEdges(mesh.faces, mesh.vertexAt.size()).empty();
}

// Places and faces are all that counts of a solid.
Object plainSolid(const Object& mesh) {
    Object plain;
    for (const Vertex& vertex : mesh.vertices)
        plain.vertices.push_back({.localPosition = vertex.localPosition});
    for (const Face& face : mesh.faces) plain.faces.push_back({.indices = face.indices});
    return optimizeObject(plain);
}

// --- A room that has lost parts of its surface ---------------------------------------------------

constexpr double farthestRoom = 1e5; // beyond, single precision leaves no shape to close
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

} // namespace

std::shared_ptr<const Object> guessSolid(const Object& room) {
    const double reach = farthestCornerOf(room) + lengthPoint3(toPoint3(room.position));
    const double tolerance = roundingAt(reach);
    if (room.attribute != kindInterior || reach > farthestRoom) return nullptr;
    const JoinedMesh mesh(room, float(tolerance));
    const std::vector<DirectedEdge> rims = findOpenEdges(mesh.faces, mesh.vertexAt.size());
    if (rims.empty()) return nullptr;
    std::vector<Point3> points;
    for (const uint32_t vertex : mesh.vertexAt)
        points.push_back(toPoint3(room.vertices[vertex].localPosition));
    const std::vector<SolidBspNode> walls = findWalls(mesh, points, tolerance);
    if (walls.empty()) return nullptr;
    Polyhedron solid = boxAlong(walls[0], rims, points, tolerance);
    if (solid.empty()) return nullptr;
    for (const SolidBspNode& wall : walls) cutOff(solid, wall);

    Object closed;
    for (const SolidPolygon& polygon : solid) {
        const uint32_t first = closed.vertexCount();
        for (const Point3 p : polygon) closed.vertices.push_back({.localPosition = toVec3(p)});
        for (uint32_t k = 2; k < polygon.size(); ++k)
            closed.faces.push_back({.indices = {first, first + k - 1, first + k}});
    }
    Object plain = plainSolid(closed);
    if (!isClosed(plain, tolerance)) return nullptr;
    markAsGuess(plain);
    return std::make_shared<const Object>(std::move(plain));
}

// Nothing else uses the tags of a solid.
constexpr uint32_t guessTag = 1;
bool isGuess(const Object& solid) { return !solid.faces.empty() && solid.faces[0].tag == guessTag; }
void markAsGuess(Object& solid) { setAllFaceTags(solid, guessTag); }

namespace {

// --- A solid whose mesh changes ------------------------------------------------------------------

struct Wall {
    Point3 normal, place; // not of unit length
    double heightOf(Point3 p) const { return dotPoint3(normalizePoint3(normal), p - place); }
};

// Where the plane of each face of the solid has gone, as the faces of the mesh in it tell.
std::vector<Wall> wallsAfter(const Object& object, std::span<const Vec3> before, double tolerance) {
    std::vector<Wall> walls;
    for (const Face& side : object.solid->faces) {
        std::array<Point3, 3> p;
        for (int k = 0; k < 3; ++k) p[k] = toPoint3(object.solid->corner(side, k).localPosition);
        const Wall old{crossPoint3(p[1] - p[0], p[2] - p[0]), p[0]};
        Wall moved;
        double size = 0;
        for (const Face& face : object.faces) {
            const auto isInPlane = [&](uint32_t corner) {
                return std::abs(old.heightOf(toPoint3(before[corner]))) <= tolerance;
            };
            if (!std::ranges::all_of(face.indices, isInPlane)) continue;
            for (int k = 0; k < 3; ++k) p[k] = toPoint3(object.corner(face, k).localPosition);
            const Point3 area = crossPoint3(p[1] - p[0], p[2] - p[0]);
            const double part = lengthPoint3(area);
            moved.normal = moved.normal + area;
            moved.place = moved.place + (p[0] + p[1] + p[2]) * (part / 3);
            size += part;
        }
        walls.push_back(size > 0 ? Wall{moved.normal, moved.place * (1 / size)} : old);
    }
    return walls;
}

bool isOnSurface(Point3 place, const Object& solid, double tolerance) {
    return std::ranges::any_of(solid.faces, [&](const Face& face) {
        std::array<Point3, 3> p;
        for (int k = 0; k < 3; ++k) p[k] = toPoint3(solid.corner(face, k).localPosition);
        const Point3 normal = normalizePoint3(crossPoint3(p[1] - p[0], p[2] - p[0]));
        if (std::abs(dotPoint3(normal, place - p[0])) > tolerance) return false;
        for (int k = 0; k < 3; ++k) {
            const Point3 along = normalizePoint3(p[(k + 1) % 3] - p[k]);
            if (dotPoint3(crossPoint3(normal, along), place - p[k]) < -tolerance) return false;
        }
        return true;
    });
}

// In the place of the object, for a boolean of its own.
Object placed(const Object& shape, const Object& object) {
    Object copy = copyWholeObject(shape);
    copy.position = object.position;
    copy.rotation = object.rotation;
    copy.attribute = kindInterior;
    copy.solid = nullptr;
    return copy;
}

} // namespace

std::shared_ptr<const Object> solidOf(const Object& object) {
    return object.solid ? object.solid : std::make_shared<const Object>(plainSolid(object));
}

std::shared_ptr<const Object> moveSolid(const std::shared_ptr<const Object>& solid,
                                        const Object& from, const Object& to) {
    if (!solid) return nullptr;
    Object moved = copyWholeObject(*solid);
    const MeetingFrame there(from, to.position), here(to, to.position);
    for (Vertex& vertex : moved.vertices)
        vertex.localPosition = here.toLocal(there.fromLocal(vertex.localPosition));
    if ((from.attribute == kindInterior) != (to.attribute == kindInterior))
        flipObjectFaces(moved, true);
    return std::make_shared<const Object>(std::move(moved));
}

std::shared_ptr<const Object> combineSolids(const Object& object, const Object& other,
                                            SolidOperation operation) {
    // What has cut the mesh cuts the solid too.
    const Object* tool = other.booleanSource() ? other.booleanSource() : &other;
    const Object a = placed(*solidOf(object), object),
                 b = placed(operation == SolidOperation::unite ? *solidOf(other) : *tool, other);
    const auto pieces =
        csgBooleanObjects(a, b,
                          operation == SolidOperation::unite      ? BooleanOperation::add
                          : operation == SolidOperation::subtract ? BooleanOperation::subtract
                                                                  : BooleanOperation::intersect);
    if (!pieces) return nullptr;
    Object whole;
    const MeetingFrame frameA(a, a.position), frameB(b, a.position);
    for (const auto* piece : {&pieces->a, &pieces->b}) {
        if (!*piece) continue;
        const uint32_t first = whole.vertexCount();
        for (const Vertex& vertex : (*piece)->vertices) {
            const Vec3 place = vertex.localPosition;
            whole.vertices.push_back(
                {.localPosition =
                     piece == &pieces->a ? place : frameA.toLocal(frameB.fromLocal(place))});
        }
        for (const Face& face : (*piece)->faces) {
            const auto [i, j, k] = face.indices;
            whole.faces.push_back({.indices = {first + i, first + j, first + k}});
        }
    }
    const double tolerance =
        roundingAt(farthestCornerOf(whole) + lengthPoint3(toPoint3(b.position - a.position)));
    if (whole.faces.empty() || !isClosed(whole, tolerance)) return nullptr;
    Object plain = plainSolid(whole);
    return std::make_shared<const Object>(std::move(isClosed(plain, tolerance) ? plain : whole));
}

bool letSolidFollow(Object& object, std::span<const Vec3> before) {
    if (!object.solid) return true;
    const double tolerance = 10 * roundingAt(farthestCornerOf(*object.solid));
    const PointGrid corners(before, float(tolerance));
    const auto hasMoved = [&](uint32_t i) { return object.vertices[i].localPosition != before[i]; };
    std::vector<Wall> walls;
    Object solid = copyWholeObject(*object.solid);
    for (uint32_t number = 0; number < solid.vertexCount(); ++number) {
        Vec3& corner = solid.vertices[number].localPosition;
        const uint32_t count = uint32_t(before.size());
        int32_t own = corners.lowest(corner, count, hasMoved); // of an extruded wall, not its root
        if (own < 0) own = corners.lowest(corner, count, [](uint32_t) { return true; });
        if (own >= 0) {
            corner += object.vertices[own].localPosition - before[own];
            continue;
        }
        if (walls.empty()) walls = wallsAfter(object, before, tolerance);
        std::vector<const Wall*> meeting; // at this corner
        for (uint32_t face = 0; face < solid.faceCount(); ++face)
            for (int k = 0; k < 3; ++k)
                if (isCloser(object.solid->corner(solid.faces[face], k).localPosition, corner,
                             float(tolerance)))
                    meeting.push_back(&walls[face]);
        Point3 place = toPoint3(corner);
        constexpr int rounds = 30; // one is enough for walls at right angles
        for (int round = 0; round < rounds; ++round)
            for (const Wall* wall : meeting)
                place = place - normalizePoint3(wall->normal) * wall->heightOf(place);
        corner = toVec3(place);
    }
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        if (hasMoved(i) &&
            !isOnSurface(toPoint3(object.vertices[i].localPosition), solid, tolerance))
            return false;
    object.solid = std::make_shared<const Object>(std::move(solid));
    return true;
}

} // namespace korvane
