#include "modelling/closed_shape.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/enclosure.h"
#include "core/object_geometry.h"
#include "core/outline.h"
#include "core/point3.h"
#include "modelling/directed_edges.h"
#include "modelling/object_solids.h"
#include "modelling/plane_axes.h"
#include "modelling/welded_mesh.h"

namespace korvane {
namespace {

constexpr size_t mostEdges = 1000; // around all holes; loose triangles have more
constexpr double leastSine = 1e-3; // between the normals of two planes

struct RimPoint {
    uint32_t point;
    Point3 behind; // the normal of the face behind the edge that begins here
};

using Rim = std::vector<RimPoint>; // closed, in the direction of its lid

class Lids {
public:
    Lids(const Object& object, const WeldedMesh& mesh, double tolerance);

    bool make(double largestGuess); // false when a rim allows none

    std::vector<Point3> points; // of the mesh, and new ones
    std::vector<Triangle> faces;

private:
    struct Wall {
        Plane plane;
        std::vector<Rim> rims; // a ring has two
    };

    Point3 areaOf(const Rim& rim) const; // twice that of a lid, in the direction in which it looks
    Plane planeOf(const Rim& rim) const { return {normalizePoint3(areaOf(rim)), firstOf(rim)}; }
    Point3 firstOf(const Rim& rim) const { return points[rim[0].point]; }
    bool isEdgeOfSheet(const Rim& rim) const;
    bool isIn(const Plane& plane, const Rim& rim) const;
    bool splitOffWall(const Rim& rim);
    bool closeByEars(Rim rim, double largest);
    bool fill(const Wall& wall);

    double tolerance_;
    double meshArea_ = 0;   // twice
    std::vector<Rim> rims_; // still open
};

Lids::Lids(const Object& object, const WeldedMesh& mesh, double tolerance) : tolerance_(tolerance) {
    for (const uint32_t vertex : mesh.vertexAt)
        points.push_back(toPoint3(object.vertices[vertex].localPosition));
    std::vector<EdgeEntry> edges;
    std::map<DirectedEdge, Point3> normals;
    for (const auto& [a, b] : findOpenEdges(mesh.faces, points.size())) {
        edges.push_back({b, a});
        normals[{a, b}] = {};
    }
    for (const auto& [a, b, c] : mesh.faces) {
        const Point3 area = crossPoint3(points[c] - points[a], points[b] - points[a]);
        meshArea_ += lengthPoint3(area);
        for (const DirectedEdge& edge : {DirectedEdge{a, b}, {b, c}, {c, a}})
            if (const auto found = normals.find(edge); found != normals.end())
                found->second = normalizePoint3(area);
    }
    for (const Outline& outline : traceOutlines(edges)) {
        Rim& rim = rims_.emplace_back();
        for (size_t i = 0; i < outline.size(); ++i)
            rim.push_back({outline[i], normals[{outline[(i + 1) % outline.size()], outline[i]}]});
    }
}

Point3 Lids::areaOf(const Rim& rim) const {
    const Point3 first = firstOf(rim);
    Point3 area;
    for (size_t i = 1; i + 1 < rim.size(); ++i)
        area = area + crossPoint3(points[rim[i + 1].point] - first, points[rim[i].point] - first);
    return area;
}

// A lid would lie on the back of the faces beside it, as below a landscape. That of a hole goes on
// where they end, and that of a hall without its ceiling stands upright on them. In a crack it may
// lie in any way.
bool Lids::isEdgeOfSheet(const Rim& rim) const {
    constexpr double leastShare = 0.25; // of the area of the mesh
    const Point3 area = areaOf(rim), normal = normalizePoint3(area);
    if (lengthPoint3(area) < leastShare * meshArea_) return false;
    double alike = 0, length = 0;
    for (size_t i = 0; i < rim.size(); ++i) {
        const double edge =
            lengthPoint3(points[rim[(i + 1) % rim.size()].point] - points[rim[i].point]);
        alike += edge * dotPoint3(rim[i].behind, normal);
        length += edge;
    }
    return alike < -0.5 * length;
}

bool Lids::isIn(const Plane& plane, const Rim& rim) const {
    return std::ranges::all_of(rim, [&](const RimPoint& p) {
        return std::abs(plane.heightOf(points[p.point])) <= tolerance_;
    });
}

// Where several walls are lost, each has left a part of the rim in its plane: the edges of walls
// that met it. The longest such part becomes a rim of its own.
bool Lids::splitOffWall(const Rim& rim) {
    const size_t count = rim.size();
    if (count < 5) return false;
    const auto at = [&](size_t i) { return points[rim[i % count].point]; };
    size_t first = 0, edges = 0;
    double longest = 0;
    Point3 normal;
    for (size_t i = 0; i < count; ++i) {
        const Point3 across =
            crossPoint3(normalizePoint3(at(i + 2) - at(i + 1)), normalizePoint3(at(i + 1) - at(i)));
        if (lengthPoint3(across) < leastSine) continue;
        const Plane plane{normalizePoint3(across), at(i)};
        size_t end = i;
        double length = 0;
        while (end < i + count - 2 && std::abs(plane.heightOf(at(end + 1))) <= tolerance_) {
            length += lengthPoint3(at(end + 1) - at(end));
            ++end;
        }
        if (end < i + 3 || length <= longest) continue; // two edges always lie in one
        first = i, edges = end - i, longest = length, normal = plane.normal;
    }
    if (edges == 0) return false;
    Rim wall = rim;
    std::rotate(wall.begin(), wall.begin() + ptrdiff_t(first), wall.end());
    Rim rest(wall.begin() + ptrdiff_t(edges), wall.end());
    rest.insert(rest.begin(), {wall[0].point, normal});
    wall.resize(edges + 1);
    rims_.push_back(std::move(wall));
    rims_.push_back(std::move(rest));
    return true;
}

// The smallest triangle first, so that a crack is sewn up.
bool Lids::closeByEars(Rim rim, double largest) {
    double area = 0;
    while (rim.size() >= 3) {
        const auto at = [&](size_t i) { return rim[i % rim.size()].point; };
        const auto areaAt = [&](size_t i) {
            const Point3 tip = points[at(i + 1)];
            return lengthPoint3(crossPoint3(points[at(i)] - tip, points[at(i + 2)] - tip)) / 2;
        };
        size_t ear = 0;
        for (size_t i = 1; i < rim.size(); ++i)
            if (areaAt(i) < areaAt(ear)) ear = i;
        area += areaAt(ear);
        faces.push_back({at(ear), at(ear + 1), at(ear + 2)});
        rim.erase(rim.begin() + ptrdiff_t((ear + 1) % rim.size()));
    }
    return area <= largest;
}

bool Lids::fill(const Wall& wall) {
    std::vector<DirectedEdge> outline;
    Point3 area;
    for (const Rim& rim : wall.rims) {
        for (size_t i = 0; i < rim.size(); ++i) {
            const auto [a, b] =
                outline.emplace_back(DirectedEdge{rim[i].point, rim[(i + 1) % rim.size()].point});
            area = area + crossPoint3(points[b] - wall.plane.place, points[a] - wall.plane.place);
        }
    }
    const PlaneAxes axes(toVec3(normalizePoint3(area)));
    std::vector<PlanePoint> places;
    for (const Point3 point : points) places.push_back(axes.placeOf(point));
    ConstrainedDelaunay delaunay;
    return delaunay.fill(places, outline, faces);
}

bool Lids::make(double largestGuess) {
    if (std::ranges::any_of(rims_, [&](const Rim& rim) { return isEdgeOfSheet(rim); }))
        return false;
    std::vector<Wall> walls;
    while (!rims_.empty()) {
        const Rim rim = std::move(rims_.back());
        rims_.pop_back();
        const Plane plane = planeOf(rim);
        if (isIn(plane, rim)) {
            auto wall = std::ranges::find_if(
                walls, [&](const Wall& known) { return isIn(known.plane, rim); });
            if (wall == walls.end()) wall = walls.insert(wall, {plane, {}});
            wall->rims.push_back(rim);
        } else if (!splitOffWall(rim) && !closeByEars(rim, largestGuess)) {
            return false;
        }
    }
    // The rim of a crack may cross itself.
    return std::ranges::all_of(walls, [&](const Wall& wall) {
        return fill(wall) || std::ranges::all_of(wall.rims, [&](const Rim& rim) {
                   return closeByEars(rim, largestGuess);
               });
    });
}

// With flat lids: lost walls come back as they were, also where several met. Any other lid is a
// guess, and may have the given area. Nothing when a hole stays, for loose triangles, and for a
// sheet such as a landscape. Only places and faces.
std::optional<Object> withHolesClosed(const Object& object, double largestGuess) {
    const double tolerance = roundingOf(object);
    const WeldedMesh mesh(object, float(tolerance));
    if (findOpenEdges(mesh.faces, mesh.vertexAt.size()).size() > mostEdges) return std::nullopt;
    Lids made(object, mesh, 4 * tolerance);
    if (!made.make(largestGuess)) return std::nullopt;
    Object closed;
    for (const Point3 point : made.points)
        closed.vertices.push_back({.localPosition = toVec3(point)});
    for (const Triangle& corners : mesh.faces) closed.faces.push_back({.indices = corners});
    for (const Triangle& corners : made.faces) closed.faces.push_back({.indices = corners});
    return closed;
}

} // namespace

std::optional<Object> closedShapeOf(const Object& mesh) {
    constexpr double crack = 0.01; // part of the area
    std::optional<Object> closed =
        withHolesClosed(mesh, mesh.solid ? HUGE_VAL : crack * areaOf(mesh));
    if (closed) closed = mergedMesh(*closed);
    if (!closed || !isClosed(*closed) || !enclosesSpace(*closed)) return std::nullopt;
    return closed;
}

} // namespace korvane
