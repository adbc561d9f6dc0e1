#include "modelling/recalled_joins.h"

#include <algorithm>

#include "modelling/closed_shape.h"
#include "modelling/lost_walls.h"
#include "modelling/placed_solids.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

using Role = Join::Role;

struct Known {
    Object* object;
    Object lost = {}; // the walls that its mesh lacks

    // The packed forms round the corners of meshes.
    bool lacks(const Object& walls) const {
        constexpr double slivers = 0.01;
        const auto left = surfaceWithout(walls, lost);
        return left && areaOf(*left) <= slivers * areaOf(walls);
    }
};

// There, a solid had the holes of what was cut out of its object, and their walls as openings. Now
// it is whole, and open where the holes were.
void fillHoles(Object& object) {
    const SharedSolid solid = object.solid;
    if (!solid->openings) return;
    const Object surface = surfaceOf(PlacedSolid(object)),
                 opened = surfaceOf({object, solid->openings});
    Object rest = withoutWalls(surface, opened);
    if (isClosed(rest)) return;
    std::optional<Object> filled = guessSolid(rest);
    if (!filled) {
        rest.solid = solid; // so that a lid may be of any size
        filled = closedShapeOf(rest);
    }
    if (!filled) return;
    setAllFacesTexture(*filled, unknownTexture);
    filled->position = object.position;
    filled->rotation = object.rotation;
    Object holes = withoutWalls(*filled, surface);
    appendMesh(withoutWalls(opened, withoutWalls(opened, *filled)), holes);
    holes.attribute = object.attribute;
    object.solid =
        withOpenings(std::make_shared<const Solid>(*std::move(filled), *solid), object, holes);
}

// --- Who was combined with whom ------------------------------------------------------------------

// Then neither of them has left what a join takes from their solids.
bool areJoined(const Known& a, const Known& b) {
    const SharedSolid &solidA = a.object->solid, &solidB = b.object->solid;
    Plan taken;
    taken.a = taken.b = KeptPart::inside;
    taken.touch = SurfaceCrossing::Touch::grows;
    taken.bMoves = solidB->rank > solidA->rank;
    taken.turnsTool = false;
    const auto parts = combine({*a.object, solidA->mesh(), solidA->mesh()},
                               {*b.object, solidB->mesh(), solidB->mesh()}, taken);
    return parts && (parts->a || parts->b) && (!parts->a || a.lacks(*parts->a)) &&
           (!parts->b || b.lacks(*parts->b));
}

bool isCutBy(const Known& tool, const Known& one) {
    const Object within = wallsIn({PlacedSolid(*tool.object)}, *one.object);
    return !within.faces.empty() && one.lacks(within);
}

std::optional<Role> findRole(const Known& one, const Known& other) {
    if (isRoom(*one.object) == isRoom(*other.object))
        return areJoined(one, other) ? std::optional(Role::joined) : std::nullopt;
    if (isCutBy(other, one)) return Role::cut;
    return isCutBy(one, other) ? std::optional(Role::tool) : std::nullopt;
}

struct Pair {
    Known *one, *other;
    std::optional<Role> role = std::nullopt; // of the one
};

std::vector<Box3> boxesOfFaces(const Object& object) {
    const Object& mesh = object.solid->mesh();
    const MeetingFrame frame(object, {});
    std::vector<Box3> boxes(mesh.faces.size());
    for (size_t i = 0; i < boxes.size(); ++i)
        for (int k = 0; k < 3; ++k)
            boxes[i].include(frame.fromLocal(mesh.corner(mesh.faces[i], k).localPosition));
    return boxes;
}

// Faces that many others cross fall into many pieces. In a level, each crosses a few.
double effortOfCrossing(const std::vector<Box3>& a, const std::vector<Box3>& b) {
    double crossings = 0;
    for (const Box3& face : a)
        crossings += double(
            std::ranges::count_if(b, [&](const Box3& other) { return face.touches(other); }));
    return 4 * crossings * crossings / double(a.size() + b.size());
}

// Those that touch. None when that is more than a level has: a few kilobytes can hold thousands of
// objects that all stand in each other.
std::optional<std::vector<Pair>> findPairs(std::vector<Known>& objects) {
    const auto sizeOf = [](const Object& object) {
        const Solid& solid = *object.solid;
        return double(object.faces.size() + solid.mesh().faces.size() +
                      (solid.openings ? solid.openings->mesh().faces.size() : 0));
    };
    constexpr double mostEffort = 2e8, effortOfPair = 4000;
    double effort = 0;
    std::vector<Pair> pairs;
    std::vector<Box3> boxes;
    std::vector<std::vector<Box3>> faces;
    for (Known& one : objects) {
        const Box3 box = boxes.emplace_back(boxOf(*one.object, one.object->solid->mesh()));
        faces.push_back(boxesOfFaces(*one.object));
        for (size_t i = 0; i < boxes.size(); ++i) {
            if (!box.touches(boxes[i])) continue;
            effort += effortOfPair + sizeOf(*one.object) * sizeOf(*objects[i].object);
            if (effort > mostEffort) return std::nullopt;
            if (&objects[i] == &one) continue;
            effort += effortOfCrossing(faces.back(), faces[i]);
            pairs.push_back({&one, &objects[i]});
        }
    }
    return pairs;
}

// --- What stays open -----------------------------------------------------------------------------

// Where two that are not joined lack the same wall, a door between them was used up.
void keepDoorway(const Known& one, const Known& other) {
    const Object doorway = withoutWalls(one.lost, withoutWalls(one.lost, other.lost));
    one.object->solid = withOpenings(one.object->solid, *one.object, doorway);
}

} // namespace

void recallJoins(const std::vector<Object*>& objects) {
    std::vector<Known> known;
    for (Object* object : objects)
        if (!object->solid->staysOpen) known.push_back({object});
    std::optional<std::vector<Pair>> pairs = findPairs(known);
    if (!pairs) {
        for (const Known& one : known) one.object->solid = stayingOpen(one.object->solid);
        return;
    }
    parallelFor(known.size(), [&](size_t i) {
        fillHoles(*known[i].object);
        known[i].lost = lostWalls(*known[i].object);
    });
    parallelFor(pairs->size(), [&](size_t i) {
        Pair& pair = (*pairs)[i];
        pair.role = findRole(*pair.one, *pair.other);
    });
    for (const auto& [one, other, role] : *pairs) {
        Object &object = *one->object, &partner = *other->object;
        if (!role) {
            if (isRoom(object) == isRoom(partner))
                keepDoorway(*one, *other), keepDoorway(*other, *one);
            continue;
        }
        if (*role == Role::cut) object.solid = withoutOpeningsIn(partner, object);
        if (*role == Role::tool) partner.solid = withoutOpeningsIn(object, partner);
        constexpr std::array otherRoles{Role::joined, Role::tool, Role::cut};
        object.solid = withJoin(object.solid, object, *partner.solid, partner, role);
        partner.solid =
            withJoin(partner.solid, partner, *object.solid, object, otherRoles[size_t(*role)]);
    }
}

} // namespace korvane
