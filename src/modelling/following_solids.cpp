#include "modelling/following_solids.h"

#include <algorithm>
#include <mutex>
#include <tuple>

#include "core/box.h"
#include "core/flip.h"
#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "modelling/closed_shape.h"
#include "modelling/combination.h"
#include "modelling/outer_surface.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

// What makes the mesh the whole solid: the walls that it lacks, and turned those that it has in
// place of its neighbours. The two meet corner by corner.
std::optional<Object> gapsOf(const Object& object) {
    const Object& solid = object.solid->mesh();
    const double tolerance = roundingOf(object);
    std::optional<Object> gaps = surfaceWithout(solid, object, tolerance), borrowed = Object();
    // What a bevelled one has beyond its solid only passes through it.
    if (!object.solid->isBevelled) borrowed = surfaceWithout(object, solid);
    if (!gaps || !borrowed) return std::nullopt;
    flipObjectFaces(*borrowed, true);
    appendMesh(*borrowed, *gaps);
    return withCornersOf(object, *gaps, true);
}

Object together(const Object& mesh, const Object& gaps) {
    Object whole = bareMesh(gaps);
    appendMesh(bareMesh(mesh), whole);
    whole.position = mesh.position;
    return whole;
}

// --- Where the walls of a solid go with the vertices of its mesh ---------------------------------

using Corners = std::array<Point3, 3>;

Corners cornersOf(const Object& mesh, const Face& face) {
    return {toPoint3(mesh.corner(face, 0).localPosition),
            toPoint3(mesh.corner(face, 1).localPosition),
            toPoint3(mesh.corner(face, 2).localPosition)};
}

Point3 areaOf(const Corners& face) { // twice, along the normal
    return crossPoint3(face[1] - face[0], face[2] - face[0]);
}

// The faces in one plane that meet at a place.
struct Wall {
    Plane plane;
    Box3 box;

    bool holds(Point3 p, double tolerance) const {
        return box.holds(p) && std::abs(plane.heightOf(p)) <= tolerance;
    }
};

class MovedWalls {
public:
    MovedWalls(const Object& before, const Object& now)
        : solid_(before.solid->mesh()), now_(now), tolerance_(10 * roundingOf(before)),
          places_(positionsOf(before)), corners_(places_, float(tolerance_)) {
        for (const Face& face : solid_.faces) {
            const Corners corners = cornersOf(solid_, face);
            Wall& wall = faces_.emplace_back();
            wall.plane = {normalizePoint3(areaOf(corners)), corners[0]};
            for (const Point3 p : corners) wall.box.include(p, tolerance_);
        }
    }

    Object gaps(const Object& gaps) const;
    Object openings(const Object& openings) const;

private:
    Vec3 stepOf(uint32_t vertex) const {
        return now_.vertices[vertex].localPosition - places_[vertex];
    }
    std::vector<Wall> wallsAt(Point3 corner) const;
    std::optional<Plane> planeNow(const Wall& wall) const;
    Vec3 placeNow(Vec3 corner) const;
    Vec3 placeBehindHole(Vec3 corner) const;

    const Object &solid_, &now_;
    double tolerance_;
    std::vector<Vec3> places_; // of the vertices before
    PointGrid corners_;
    std::vector<Wall> faces_; // each of the solid alone
};

std::vector<Wall> MovedWalls::wallsAt(Point3 corner) const {
    std::vector<Wall> walls;
    for (size_t i = 0; i < faces_.size(); ++i) {
        const Wall& wall = faces_[i];
        if (!wall.holds(corner, tolerance_)) continue;
        const Corners corners = cornersOf(solid_, solid_.faces[i]);
        const auto known = std::ranges::find_if(walls, [&](const Wall& other) {
            return std::ranges::all_of(
                corners, [&](Point3 p) { return std::abs(other.plane.heightOf(p)) <= tolerance_; });
        });
        if (known == walls.end())
            walls.push_back(wall);
        else
            known->box.include(wall.box);
    }
    return walls;
}

// As the faces of the mesh in its plane tell. Nothing for a wall that has turned: it might meet the
// others far away.
std::optional<Plane> MovedWalls::planeNow(const Wall& wall) const {
    Point3 area, place;
    double size = 0;
    for (const Face& face : now_.faces) {
        const auto wasInPlane = [&](uint32_t vertex) {
            return std::abs(wall.plane.heightOf(toPoint3(places_[vertex]))) <= tolerance_;
        };
        if (!std::ranges::all_of(face.indices, wasInPlane)) continue;
        const Corners p = cornersOf(now_, face);
        const double part = lengthPoint3(areaOf(p));
        area = area + areaOf(p);
        place = place + (p[0] + p[1] + p[2]) * (part / 3);
        size += part;
    }
    constexpr double leastCosine = 0.9999;
    const Point3 normal = normalizePoint3(area);
    if (size == 0 || dotPoint3(normal, wall.plane.normal) < leastCosine) return std::nullopt;
    return Plane{normal, place * (1 / size)};
}

Vec3 MovedWalls::placeNow(Vec3 corner) const {
    const auto find = [&](const auto& accept) {
        return corners_.lowest(corner, uint32_t(places_.size()), accept);
    };
    // Of an extruded wall, some have stayed.
    const int32_t moved = find([&](uint32_t vertex) { return stepOf(vertex) != Vec3(); });
    if (moved >= 0) return now_.vertices[moved].localPosition;
    return find([](uint32_t) { return true; }) >= 0 ? corner : placeBehindHole(corner);
}

// With the nearest vertex, on the same edge if there is one: a pillar stays where it stands. Then
// to where the walls meet now.
Vec3 MovedWalls::placeBehindHole(Vec3 corner) const {
    const std::vector<Wall> walls = wallsAt(toPoint3(corner));
    Box3 around;
    for (const Wall& wall : walls) around.include(wall.box);
    const auto apart = [&](uint32_t vertex) {
        const auto common = std::ranges::count_if(walls, [&](const Wall& wall) {
            return wall.holds(toPoint3(places_[vertex]), tolerance_);
        });
        return std::tuple(common < 2, lengthVec3(places_[vertex] - corner),
                          stepOf(vertex) == Vec3());
    };
    uint32_t nearest = 0;
    auto least = apart(0);
    for (uint32_t i = 1; i < places_.size(); ++i) {
        // Most lie far from the corner and from all its walls.
        if (lengthVec3(places_[i] - corner) > std::get<float>(least) &&
            !around.holds(toPoint3(places_[i])))
            continue;
        if (const auto next = apart(i); next < least) least = next, nearest = i;
    }
    Point3 place = toPoint3(corner + stepOf(nearest));
    std::vector<Plane> planes;
    for (const Wall& wall : walls)
        if (const auto plane = planeNow(wall)) planes.push_back(*plane);
    constexpr int rounds = 30; // one is enough for walls at right angles
    for (int round = 0; round < rounds; ++round)
        for (const Plane& plane : planes) place = place - plane.normal * plane.heightOf(place);
    return toVec3(place);
}

Object MovedWalls::gaps(const Object& gaps) const {
    Object moved = copyWholeObject(gaps);
    constexpr size_t grain = 64; // a room has fewer
    parallelForRanges(moved.vertices.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            moved.vertices[i].localPosition = placeNow(moved.vertices[i].localPosition);
    });
    return moved;
}

// An opening follows its wall, and may slide along the next one, but does not go with that: a door
// that reaches to the ceiling grows no higher than it was.
Object MovedWalls::openings(const Object& openings) const {
    Object moved;
    for (const Face& face : openings.faces) {
        const Corners corners = cornersOf(openings, face);
        const Point3 normal = normalizePoint3(areaOf(corners));
        const uint32_t first = moved.vertexCount();
        for (const Point3 corner : corners) {
            Point3 step = toPoint3(placeNow(toVec3(corner))) - corner;
            const std::vector<Wall> walls = wallsAt(corner);
            if (walls.size() > 1) {
                const Point3 edge =
                    normalizePoint3(crossPoint3(walls[0].plane.normal, walls[1].plane.normal));
                const double along = walls.size() == 2 ? dotPoint3(step, edge) : 0;
                step = normal * dotPoint3(step, normal) + edge * along;
            }
            moved.vertices.push_back({.localPosition = toVec3(corner + step)});
        }
        moved.faces.push_back({.indices = {first, first + 1, first + 2}});
    }
    return moved;
}

// --- The new shape -------------------------------------------------------------------------------

struct Shape {
    Object mesh, openings; // without faces for none
};

// Nobody knows which of its holes the user has made: none closes again.
Shape newShapeOf(const Object& mesh, const SharedSolid& openings) {
    std::optional<Object> closed = closedShapeOf(mesh);
    if (!closed) return {};
    Shape shape{*std::move(closed), {}};
    if (openings && !openings->mesh().faces.empty())
        if (auto lost = surfaceWithout(shape.mesh, mesh, roundingOf(mesh)))
            shape.openings = *std::move(lost);
    return shape;
}

// Who drags all corners at once moves the object.
std::optional<Vec3> commonStep(const Object& before, const Object& now) {
    const auto stepOf = [&](uint32_t i) {
        return now.vertices[i].localPosition - before.vertices[i].localPosition;
    };
    for (uint32_t i = 1; i < now.vertexCount(); ++i)
        if (lengthVec3(stepOf(i) - stepOf(0)) > 4 * roundingOf(now)) return std::nullopt;
    return stepOf(0);
}

Shape shapeAfterMove(const Object& before, const Object& now) {
    const SharedSolid& known = before.solid->openings;
    if (const std::optional<Vec3> step = commonStep(before, now)) {
        Shape shape{copyWholeObject(before.solid->mesh()),
                    known ? copyWholeObject(known->mesh()) : Object()};
        for (Object* mesh : {&shape.mesh, &shape.openings})
            for (Vertex& corner : mesh->vertices) corner.localPosition += *step;
        return shape;
    }
    if (const std::optional<Object> gaps = gapsOf(before)) {
        const MovedWalls moved(before, now);
        // A gap may lie on a wall now. Both stay, or the mesh could not be closed again.
        Object closed = mergedMesh(together(now, moved.gaps(*gaps)));
        if (isClosed(closed))
            return {std::move(closed), known ? moved.openings(known->mesh()) : Object()};
    }
    return newShapeOf(now, known);
}

// Of a solid and its openings, made when the first of them is asked for.
class LaterShape {
public:
    LaterShape(std::shared_ptr<const Object> before, const Object& now)
        : before_(std::move(before)), places_(positionsOf(now)) {}

    Shape& get() {
        std::call_once(isMade_, [&] {
            Object now = bareMesh(*before_);
            now.position = before_->position;
            now.solid = before_->solid;
            for (uint32_t i = 0; i < now.vertexCount(); ++i)
                now.vertices[i].localPosition = places_[i];
            shape_ = shapeAfterMove(*before_, now);
            before_ = nullptr;
        });
        return shape_;
    }

private:
    std::once_flag isMade_;
    std::shared_ptr<const Object> before_;
    std::vector<Vec3> places_;
    Shape shape_;
};

// Also in what `bareMesh` keeps: textures may have been changed between two drags.
bool haveOnlyPlacesChanged(const Object& before, const Object& now) {
    const auto look = [](const Face& face) {
        return std::tie(face.indices, face.texture, face.texture2);
    };
    return std::ranges::equal(before.vertices, now.vertices, {}, &Vertex::uv, &Vertex::uv) &&
           std::ranges::equal(before.faces, now.faces, {}, look, look);
}

} // namespace

bool refitSolid(Object& object, const Object& before, bool isBevel) {
    if (!object.solid) return true;
    if (isTangled(object)) return false;
    SolidState state = *object.solid;
    SharedSolid openings = object.solid->openings;
    state.isMixed = true;
    const std::optional<Object> gaps = gapsOf(before);
    std::optional<Object> closed = gaps ? closedMesh(together(object, *gaps)) : std::nullopt;
    if (closed) {
        const auto rest = surfaceWithout(*closed, object.solid->mesh());
        if (rest && rest->faces.empty()) return true; // other faces on the same walls
        (isBevel ? state.isBevelled : state.isReshaped) = true;
        if (const auto outer = state.isBevelled ? outerSurfaceOf(*closed) : std::nullopt) {
            if (outer->faces.empty()) return false;
            Object merged = mergedMesh(*outer);
            if (isClosed(merged)) closed = std::move(merged);
        }
    } else {
        Shape shape = newShapeOf(object, openings);
        if (shape.mesh.faces.empty()) return false;
        state.isReshaped = true;
        closed = std::move(shape.mesh);
        if (openings)
            openings = std::make_shared<const Solid>(std::move(shape.openings), SolidState());
    }
    object.solid = std::make_shared<const Solid>(*std::move(closed), state, std::move(openings));
    return true;
}

std::shared_ptr<const Object> shapeBeforeMove(const Object& object) {
    if (!object.solid) return nullptr;
    auto first = object.solid->movedFrom.lock();
    if (first && haveOnlyPlacesChanged(*first, object)) return first;
    return std::make_shared<const Object>(copyWholeObject(object));
}

void letSolidFollow(Object& object, std::shared_ptr<const Object> before) {
    if (!before) return;
    const auto shape = std::make_shared<LaterShape>(before, object);
    SharedSolid openings;
    if (before->solid->openings)
        openings = std::make_shared<const Solid>(
            [shape] { return std::move(shape->get().openings); }, SolidState());
    SolidState state = *before->solid;
    if (const std::optional<Vec3> step = commonStep(*before, object))
        state.anchor += *step;
    else
        state.isMixed = state.isReshaped = true;
    const auto solid = std::make_shared<Solid>([shape] { return std::move(shape->get().mesh); },
                                               state, std::move(openings));
    solid->movedFrom = std::move(before);
    object.solid = solid;
}

} // namespace korvane
