#include "modelling/object_solids.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <set>
#include <tuple>

#include "core/box.h"
#include "core/enclosure.h"
#include "core/flip.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/partial_copies.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "modelling/combination.h"
#include "modelling/hole_lids.h"
#include "modelling/rebuild.h"
#include "modelling/region_filler.h"
#include "modelling/solid_mesh.h"
#include "modelling/solid_tree.h"
#include "modelling/surface_pieces.h"

namespace korvane {
namespace {

bool isClosed(const Object& object, double tolerance) {
    if (doEdgesCancel(object)) return true;
    const JoinedMesh mesh(object, float(tolerance));
    return findOpenEdges(mesh.faces, mesh.vertexAt.size()).empty();
}

// Places, faces and their textures: all that counts of a solid. An object has many times as much.
struct BareMesh {
    explicit BareMesh(const Object& mesh) {
        corners.reserve(mesh.vertices.size());
        faces.reserve(mesh.faces.size());
        for (const Vertex& vertex : mesh.vertices)
            corners.push_back({vertex.localPosition, vertex.uv});
        for (const Face& face : mesh.faces)
            faces.push_back({face.indices, face.texture, face.texture2});
    }

    Object toObject() const {
        Object object;
        object.vertices.reserve(corners.size());
        object.faces.reserve(faces.size());
        for (const auto& [place, uv] : corners)
            object.vertices.push_back({.localPosition = place, .uv = uv});
        for (const auto& [indices, texture, texture2] : faces)
            object.faces.push_back({.indices = indices, .texture = texture, .texture2 = texture2});
        return object;
    }

    struct Corner {
        Vec3 place;
        Vec2 uv;
    };
    struct TexturedFace {
        Triangle indices;
        int16_t texture, texture2;
    };
    std::vector<Corner> corners;
    std::vector<TexturedFace> faces;
};

Object bareMesh(const Object& mesh) { return BareMesh(mesh).toObject(); }

// That of the box around them: some vertices may have no face.
Vec3 centreOfFaces(const Object& mesh) {
    if (mesh.faces.empty()) return {};
    const Vec3 any = mesh.corner(mesh.faces[0], 0).localPosition;
    Box box{any, any};
    for (const Face& face : mesh.faces)
        for (int k = 0; k < 3; ++k) box.include(mesh.corner(face, k).localPosition);
    return (box.low + box.high) * 0.5f;
}

// --- A room that has lost parts of its surface ---------------------------------------------------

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
    if (!isClosed(plain, tolerance)) return std::nullopt;
    return plain;
}

namespace {

// --- A solid whose mesh changes ------------------------------------------------------------------

struct Wall {
    Point3 normal, place; // not of unit length
    double heightOf(Point3 p) const { return dotPoint3(normalizePoint3(normal), p - place); }
};

// Of a solid, the faces in one plane that meet at a place.
struct Side {
    Wall wall;
    Box3 box;

    bool holds(Point3 p, double tolerance) const {
        return box.holds(p) && std::abs(wall.heightOf(p)) <= tolerance;
    }
};

std::vector<Side> sidesAt(const Object& solid, Point3 at, double tolerance) {
    std::vector<Side> sides;
    for (const Face& face : solid.faces) {
        std::array<Point3, 3> p;
        Side side;
        for (int k = 0; k < 3; ++k) {
            p[k] = toPoint3(solid.corner(face, k).localPosition);
            side.box.include(p[k], tolerance);
        }
        side.wall = {crossPoint3(p[1] - p[0], p[2] - p[0]), p[0]};
        if (!side.holds(at, tolerance)) continue;
        const auto known = std::ranges::find_if(sides, [&](const Side& other) {
            return std::ranges::all_of(p, [&](Point3 corner) {
                return std::abs(other.wall.heightOf(corner)) <= tolerance;
            });
        });
        if (known == sides.end())
            sides.push_back(side);
        else
            known->box.include(side.box);
    }
    return sides;
}

// Where they have gone, as the faces of the mesh in their planes tell. Not those that have turned:
// they might meet the others far away.
std::vector<Wall> wallsAfter(const Object& object, std::span<const Vec3> before,
                             const std::vector<Side>& sides, double tolerance) {
    std::vector<Wall> walls;
    for (const Side& side : sides) {
        const Wall& old = side.wall;
        Wall moved;
        double size = 0;
        for (const Face& face : object.faces) {
            const auto isInPlane = [&](uint32_t corner) {
                return std::abs(old.heightOf(toPoint3(before[corner]))) <= tolerance;
            };
            if (!std::ranges::all_of(face.indices, isInPlane)) continue;
            std::array<Point3, 3> p;
            for (int k = 0; k < 3; ++k) p[k] = toPoint3(object.corner(face, k).localPosition);
            const Point3 area = crossPoint3(p[1] - p[0], p[2] - p[0]);
            const double part = lengthPoint3(area);
            moved.normal = moved.normal + area;
            moved.place = moved.place + (p[0] + p[1] + p[2]) * (part / 3);
            size += part;
        }
        constexpr double leastCosine = 0.9999;
        if (size == 0 ||
            dotPoint3(normalizePoint3(moved.normal), normalizePoint3(old.normal)) < leastCosine)
            continue;
        moved.place = moved.place * (1 / size);
        walls.push_back(moved);
    }
    return walls;
}

} // namespace

Object withCornersOf(const Object& mesh, const Object& walls, bool byShapeAlone) {
    JoinedMesh joined(walls, float(roundingOf(mesh)));
    const std::vector<Vec3> corners = positionsOf(mesh);
    const PointGrid grid(corners, float(4 * roundingOf(mesh)));
    OpenBorders rims;
    for (const uint32_t vertex : joined.vertexAt)
        rims.staysThere.push_back(grid.lowest(walls.vertices[vertex].localPosition,
                                              mesh.vertexCount(),
                                              [](uint32_t) { return true; }) >= 0);
    return RegionFiller(walls, std::move(joined), {.byShapeAlone = byShapeAlone}, rims)
        .result()
        .object;
}

namespace {

// What makes the mesh the whole solid: the walls that it lacks, and turned those that it has in
// place of its neighbours. The two meet corner by corner.
std::optional<Object> gapsOf(const Object& object) {
    const Object& solid = object.solid->mesh();
    const double tolerance = roundingOf(object);
    std::optional<Object> gaps = surfaceWithout(solid, object, tolerance),
                          borrowed = surfaceWithout(object, solid);
    if (!gaps || !borrowed) return std::nullopt;
    flipObjectFaces(*borrowed, true);
    appendMesh(*borrowed, *gaps);
    return withCornersOf(object, *gaps, true);
}

// With the same corners on both sides of each edge, where some lie only on one.
Object withSplitEdges(const Object& mesh) {
    const double tolerance = roundingOf(mesh);
    const JoinedMesh joined(mesh, float(tolerance));
    const auto placeOf = [&](uint32_t point) {
        return toPoint3(mesh.vertices[joined.vertexAt[point]].localPosition);
    };
    std::vector<DirectedEdge> open = findOpenEdges(joined.faces, joined.vertexAt.size());
    constexpr size_t mostEdges = 2000; // loose triangles have more, and need much time
    if (open.size() > mostEdges) open.clear();
    const std::set<DirectedEdge> edges(open.begin(), open.end());
    const auto cornersBetween = [&](uint32_t a, uint32_t b) {
        std::set<std::pair<double, uint32_t>> corners; // in their order
        if (!edges.contains({a, b})) return corners;
        const Point3 from = placeOf(a), along = placeOf(b) - from;
        const double length = lengthPoint3(along);
        for (const auto& [corner, next] : open) {
            const Point3 to = placeOf(corner) - from;
            const double at = dotPoint3(to, along) / length;
            if (corner != a && corner != b && at > 2 * tolerance && at < length - 2 * tolerance &&
                lengthPoint3(to - along * (at / length)) <= 2 * tolerance)
                corners.emplace(at, corner);
        }
        return corners;
    };
    Object split;
    split.position = mesh.position;
    for (const uint32_t vertex : joined.vertexAt)
        split.vertices.push_back({.localPosition = mesh.vertices[vertex].localPosition});
    for (const Triangle& face : joined.faces) {
        std::vector<Triangle> parts{face};
        for (int k = 0; k < 3; ++k) {
            const uint32_t a = face[k], b = face[(k + 1) % 3];
            const auto corners = cornersBetween(a, b);
            const auto hasEdge = [&](const Triangle& part) {
                const auto at = std::ranges::find(part, a) - part.begin();
                return at < 3 && part[(at + 1) % 3] == b;
            };
            const auto whole = std::ranges::find_if(parts, hasEdge); // no more than one
            if (corners.empty() || whole == parts.end()) continue;
            std::rotate(whole->begin(), std::ranges::find(*whole, a), whole->end());
            const uint32_t tip = (*whole)[2];
            parts.erase(whole);
            uint32_t last = a;
            const auto addPartTo = [&](uint32_t corner) {
                // In a face without height, the tip may be one of them.
                if (last != tip && corner != tip) parts.push_back({last, corner, tip});
                last = corner;
            };
            for (const auto& [at, corner] : corners) addPartTo(corner);
            addPartTo(b);
        }
        for (const Triangle& corners : parts) split.faces.push_back({.indices = corners});
    }
    return split;
}

// The mesh with the gaps closed; null when they do not fit. A gap that was moved along may lie on a
// wall now: then both stay, or the mesh could not be closed again.
SharedSolid closedBy(const Object& gaps, const Object& mesh, SolidState state,
                     SharedSolid openings = nullptr, bool areGapsMoved = false) {
    Object whole = bareMesh(gaps);
    appendMesh(bareMesh(mesh), whole);
    whole.position = mesh.position;
    if (!areGapsMoved) { // faces that lie back to back enclose nothing
        Object backs = copyWholeObject(whole);
        flipObjectFaces(backs, true);
        if (auto flat = surfaceWithout(whole, backs)) whole = *std::move(flat);
    }
    Object merged = mergedMesh(whole);
    if (!isClosed(merged)) merged = mergedMesh(withSplitEdges(whole));
    if (!isClosed(merged)) return nullptr;
    state.isMixed = state.isReshaped = true;
    return std::make_shared<const Solid>(std::move(merged), state, std::move(openings));
}

// An opening follows its wall. Corners that it has on an edge of the room do not go along that wall
// with the next one: a door that reaches to the ceiling grows no higher than it was.
Object openingsAfter(const Object& solid, const Object& openings, const Object& moved,
                     double tolerance) {
    Object after;
    for (const Face& face : openings.faces) {
        const auto place = [&](int k) { return toPoint3(openings.corner(face, k).localPosition); };
        const Point3 normal =
            normalizePoint3(crossPoint3(place(1) - place(0), place(2) - place(0)));
        const uint32_t first = after.vertexCount();
        for (int k = 0; k < 3; ++k) {
            Point3 step = toPoint3(moved.corner(face, k).localPosition) - place(k);
            if (sidesAt(solid, place(k), tolerance).size() > 1)
                step = normal * dotPoint3(step, normal);
            after.vertices.push_back({.localPosition = toVec3(place(k) + step)});
        }
        after.faces.push_back({.indices = {first, first + 1, first + 2}});
    }
    return after;
}

bool giveNewSolid(Object& object) {
    if (object.solid->openings) object.solid = keepingHoles(object.solid);
    SolidState state = *object.solid;
    state.isMixed = state.isReshaped = true;
    std::optional<Object> closed = closedShapeOf(object);
    object.solid = closed ? std::make_shared<const Solid>(*std::move(closed), state) : nullptr;
    return closed.has_value();
}

} // namespace

double areaOf(const Object& mesh) {
    double area = 0;
    for (const Face& face : mesh.faces) {
        const auto corner = [&](int k) { return toPoint3(mesh.corner(face, k).localPosition); };
        area += lengthPoint3(crossPoint3(corner(1) - corner(0), corner(2) - corner(0))) / 2;
    }
    return area;
}

std::optional<Object> closedShapeOf(const Object& mesh) {
    const Object split = withSplitEdges(mesh);
    constexpr double crack = 0.01; // part of the area
    std::optional<Object> closed =
        withHolesClosed(split, mesh.solid ? HUGE_VAL : crack * areaOf(mesh));
    if (closed) closed = mergedMesh(*closed);
    if (closed && isClosed(*closed) && enclosesSpace(*closed)) return closed;
    return guessSolid(split);
}

SharedSolid solidLike(const Object& mesh, const SolidState& state) {
    return closedBy({}, mesh, state);
}

bool isClosed(const Object& mesh) { return isClosed(mesh, roundingOf(mesh)); }

Object mergedMesh(const Object& closedMesh) {
    Object merged = optimizeObject(closedMesh);
    return isClosed(merged) ? std::move(merged) : copyWholeObject(closedMesh);
}

int32_t nextSolidNumber() {
    static std::atomic<int32_t> last = 0;
    return ++last;
}

void giveSolidOfItsOwn(Object& copy) {
    if (!copy.solid) return;
    SolidState state = *copy.solid;
    state.rank.copy = nextSolidNumber();
    copy.solid = withState(copy.solid, state);
}

SharedSolid solidOf(const Object& object) {
    if (object.solid) return object.solid;
    const auto make = [mesh = std::make_shared<const BareMesh>(object)] {
        return optimizeObject(mesh->toObject());
    };
    const SolidRank rank{computeBoundingBoxVolume(object), nextSolidNumber()};
    return std::make_shared<const Solid>(make, SolidState{rank}, nullptr, centreOfFaces(object));
}

void moveToAxes(Object& mesh, const Object& from, const Object& to) {
    const MeetingFrame there(from, to.position), here(to, to.position);
    for (Vertex& vertex : mesh.vertices)
        vertex.localPosition = here.toLocal(there.fromLocal(vertex.localPosition));
}

SharedSolid withState(const SharedSolid& solid, const SolidState& state) {
    if (*solid == state) return solid;
    return std::make_shared<const Solid>(*solid, state, solid->openings);
}

SharedSolid withJoin(const SharedSolid& solid, const Object& object, const Solid& partnersSolid,
                     const Object& partner, std::optional<Join::Role> role) {
    SolidState state = *solid;
    const SolidRank& rank = partnersSolid.rank;
    std::erase_if(state.joins, [&](const Join& join) { return join.partner == rank; });
    if (role)
        state.joins.push_back({rank, *role, solid->centreIn(object), object.rotation,
                               partnersSolid.centreIn(partner), partner.rotation});
    return withState(solid, state);
}

SharedSolid withOpenings(const SharedSolid& solid, const Object& object, const Object& walls) {
    if (!solid || walls.faces.empty()) return solid;
    Object added = bareMesh(walls);
    moveToAxes(added, walls, object);
    // What is left of a body in a room looks the other way.
    if ((walls.attribute == kindInterior) != (object.attribute == kindInterior))
        flipObjectFaces(added, true);
    if (solid->openings) {
        const Object& known = solid->openings->mesh();
        if (auto more = surfaceWithout(added, known)) added = *std::move(more);
        if (added.faces.empty()) return solid;
        added = duplicateTaggedFaces(added, 0); // without the vertices that no face has
        appendMesh(known, added);
    }
    // Without corners on straight edges, which would not know whether to follow the next wall.
    return std::make_shared<const Solid>(
        *solid, *solid,
        std::make_shared<const Solid>(optimizeObject(added, {.byShapeAlone = true}), SolidState()));
}

SharedSolid withDeletedFaces(const SharedSolid& solid, const Object& rest, const Object& deleted) {
    const double tolerance = roundingOf(rest);
    const Object& mesh = solid->mesh();
    Object opened = copyWholeObject(deleted);
    for (const Face& wall : mesh.faces) {
        const auto place = [&](int k) { return toPoint3(mesh.corner(wall, k).localPosition); };
        const Wall plane{crossPoint3(place(1) - place(0), place(2) - place(0)), place(0)};
        const auto hasFaceThere = [&](const Object& part) {
            return std::ranges::any_of(part.faces, [&](const Face& face) {
                return std::ranges::all_of(face.indices, [&](uint32_t corner) {
                    const Point3 at = toPoint3(part.vertices[corner].localPosition);
                    return std::abs(plane.heightOf(at)) <= 4 * tolerance;
                });
            });
        };
        if (!hasFaceThere(deleted) || hasFaceThere(rest)) continue;
        const uint32_t first = opened.vertexCount();
        for (int k = 0; k < 3; ++k) opened.vertices.push_back(mesh.corner(wall, k));
        opened.faces.push_back({.indices = {first, first + 1, first + 2}});
    }
    return withOpenings(solid, rest, opened);
}

SharedSolid keepingHoles(const SharedSolid& solid) {
    if (!solid) return nullptr;
    SolidState state = *solid;
    state.keepsHoles = true;
    return withState(solid, state);
}

void forgetOutgrownSolid(Object& object) {
    if (!object.solid || !isClosed(object)) return;
    const Object& solid = object.solid->mesh();
    const auto outside = surfaceWithout(object, solid);
    if (!outside || !outside->faces.empty()) object.solid = nullptr;
}

bool refitSolid(Object& object, const Object& before) {
    if (!object.solid) return true;
    const std::optional<Object> gaps = gapsOf(before);
    const SharedSolid solid =
        gaps ? closedBy(*gaps, object, *object.solid, object.solid->openings) : nullptr;
    if (!solid) return giveNewSolid(object);
    SolidState state = *solid;
    state.isReshaped = object.solid->isReshaped;
    state.isBevelled = true;
    object.solid = withState(solid, state);
    return true;
}

bool letSolidFollow(Object& object, std::span<const Vec3> before) {
    if (!object.solid) return true;
    Object old = duplicateObject(object);
    for (uint32_t i = 0; i < before.size(); ++i) old.vertices[i].localPosition = before[i];
    const std::optional<Object> gaps = gapsOf(old);
    const SharedSolid openings = object.solid->openings;
    if (SharedSolid solid = gaps ? closedBy(*gaps, object, *object.solid, openings) : nullptr) {
        object.solid = std::move(solid);
        return true;
    }
    const double tolerance = 10 * roundingOf(object.solid->mesh());
    const PointGrid corners(before, float(tolerance));
    const auto placeOf = [&](Vec3 corner, bool isMoved) {
        const auto counts = [&](uint32_t i) {
            return (object.vertices[i].localPosition != before[i]) == isMoved;
        };
        const uint32_t count = uint32_t(before.size());
        int32_t own = corners.lowest(corner, count, counts);
        if (own < 0) own = corners.lowest(corner, count, [](uint32_t) { return true; });
        if (own >= 0) return object.vertices[own].localPosition;
        // What lies behind a hole goes along with the nearest corner, on the same edge if there is
        // one: a pillar stays where it stands.
        const std::vector<Side> sides = sidesAt(object.solid->mesh(), toPoint3(corner), tolerance);
        const auto apart = [&](uint32_t i) {
            const auto common = std::ranges::count_if(sides, [&](const Side& side) {
                return side.holds(toPoint3(before[i]), tolerance);
            });
            return std::tuple(common < 2, lengthVec3(before[i] - corner), !counts(i));
        };
        uint32_t nearest = 0;
        auto least = apart(0);
        for (uint32_t i = 1; i < count; ++i)
            if (const auto next = apart(i); next < least) least = next, nearest = i;
        Point3 place = toPoint3(corner + object.vertices[nearest].localPosition - before[nearest]);
        const std::vector<Wall> walls = wallsAfter(object, before, sides, tolerance);
        constexpr int rounds = 30; // one is enough for walls at right angles
        for (int round = 0; round < rounds; ++round)
            for (const Wall& wall : walls)
                place = place - normalizePoint3(wall.normal) * wall.heightOf(place);
        return toVec3(place);
    };
    // Of an extruded wall, a gap goes with the wall or stays at the root.
    for (const bool isMoved : {true, false}) {
        if (!gaps) break;
        const auto movedAlong = [&](const Object& walls) {
            Object moved = copyWholeObject(walls);
            for (Vertex& vertex : moved.vertices)
                vertex.localPosition = placeOf(vertex.localPosition, isMoved);
            return moved;
        };
        SharedSolid movedOpenings;
        if (openings)
            movedOpenings = std::make_shared<const Solid>(
                openingsAfter(object.solid->mesh(), openings->mesh(), movedAlong(openings->mesh()),
                              tolerance),
                *openings);
        if (SharedSolid solid =
                closedBy(movedAlong(*gaps), object, *object.solid, movedOpenings, true)) {
            object.solid = std::move(solid);
            return true;
        }
    }
    return giveNewSolid(object);
}

SharedSolid followingSolid(std::shared_ptr<const Object> before, const Object& object) {
    struct Followed {
        Followed(std::shared_ptr<const Object> from, Object to)
            : before(std::move(from)), object(std::move(to)) {}

        std::shared_ptr<const Object> before;
        Object object;
        std::once_flag isDone;

        const SharedSolid& solid() {
            std::call_once(isDone, [&] {
                object.solid = before->solid;
                if (!letSolidFollow(object, positionsOf(*before))) object.solid = nullptr;
                before = nullptr;
            });
            return object.solid;
        }
    };
    auto followed = std::make_shared<Followed>(before, copyWholeObject(object));
    SharedSolid openings;
    if (before->solid->openings)
        openings = std::make_shared<const Solid>(
            [followed] {
                const SharedSolid& solid = followed->solid();
                return solid && solid->openings ? copyWholeObject(solid->openings->mesh())
                                                : Object();
            },
            SolidState());
    SolidState state = *before->solid;
    state.isMixed = state.isReshaped = true;
    auto solid = std::make_shared<Solid>(
        [followed] {
            const SharedSolid& its = followed->solid();
            return its ? copyWholeObject(its->mesh()) : Object();
        },
        state, std::move(openings));
    solid->movedFrom = std::move(before);
    return solid;
}

} // namespace korvane
