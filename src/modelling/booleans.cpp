#include "modelling/booleans.h"

#include <algorithm>
#include <array>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "modelling/combination.h"
#include "modelling/object_solids.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

bool isRoom(const Object& object) { return object.attribute == kindInterior; }

Plan planFor(const Object& a, const Object& b, BooleanOperation operation) {
    Plan plan;
    plan.turnsTool = isRoom(a) == isRoom(b);
    const BooleanRoles roles = booleanRolesOf(a, b, operation);
    if (operation == BooleanOperation::split) {
        plan.a = KeptPart::outside;
        plan.splitsA = true;
    } else if (roles == BooleanRoles::joined) {
        plan.a = plan.b = KeptPart::outside;
        plan.touch = Touch::grows;
    } else if (operation == BooleanOperation::intersect) {
        plan.a = plan.b = KeptPart::inside;
    } else if (roles == BooleanRoles::aCutsB) {
        plan.a = KeptPart::inside;
        plan.b = KeptPart::outside;
        plan.bMoves = true;
    } else {
        plan.a = KeptPart::outside;
        plan.b = KeptPart::inside;
    }
    return plan;
}

// --- The solids of the pieces --------------------------------------------------------------------

// Without a mesh.
std::shared_ptr<const Object> placeOf(const Object& object) {
    Object place;
    place.position = object.position;
    place.rotation = object.rotation;
    place.attribute = object.attribute;
    return std::make_shared<const Object>(std::move(place));
}

struct PlacedSolid {
    PlacedSolid(const Object& object, SharedSolid itsSolid)
        : place(placeOf(object)), solid(std::move(itsSolid)) {}
    explicit PlacedSolid(const Object& object) : PlacedSolid(object, solidOf(object)) {}

    std::shared_ptr<const Object> place;
    SharedSolid solid;
};

Box3 boxOf(const Object& object, const Solid& solid) {
    const MeetingFrame frame(object, {});
    Box3 box;
    for (const Vertex& corner : solid.mesh().vertices)
        box.include(frame.fromLocal(corner.localPosition));
    return box;
}

// In the axes of a, and without faces where nothing is left. None when it would not be closed.
std::optional<Object> combineShapes(const PlacedSolid& a, const PlacedSolid& b, const Plan& plan) {
    const Object &shapeA = a.solid->mesh(), &shapeB = b.solid->mesh();
    auto pieces = combine({*a.place, shapeA, shapeA}, {*b.place, shapeB, shapeB}, plan);
    if (!pieces || !pieces->areClosed) return std::nullopt;
    Object whole = pieces->a ? std::move(*pieces->a) : Object();
    if (pieces->b) {
        moveToAxes(*pieces->b, *b.place, *a.place);
        appendMesh(*pieces->b, whole);
    }
    return mergedMesh(whole);
}

// As a had it where the two make nothing closed.
SharedSolid combineSolids(const Object& a, const Object& b, const Plan& plan, SolidRank rank) {
    const auto make = [=, a = PlacedSolid(a), b = PlacedSolid(b)] {
        std::optional<Object> whole = combineShapes(a, b, plan);
        return whole && !whole->faces.empty() ? std::move(*whole)
                                              : copyWholeObject(a.solid->mesh());
    };
    return std::make_shared<const Solid>(make, rank);
}

// The same for another object, in the axes of that one.
SharedSolid movedSolid(const SharedSolid& solid, const Object& from, const Object& to) {
    if (!solid) return nullptr;
    return std::make_shared<const Solid>(
        [=, from = placeOf(from), to = placeOf(to)] {
            Object moved = copyWholeObject(solid->mesh());
            moveToAxes(moved, *from, *to);
            return moved;
        },
        solid->rank);
}

Plan cutPlan(KeptPart kept) {
    Plan plan;
    plan.a = kept;
    plan.b = KeptPart::inside;
    return plan;
}

// For what is left of the object, or for what it has in common with the tool.
SharedSolid cutSolid(const Object& object, const Object& tool, KeptPart kept) {
    if (!tool.solid && !isClosed(tool)) return nullptr;
    return combineSolids(object, tool, cutPlan(kept), solidOf(object)->rank);
}

// In a body, a room stays one of its own. Otherwise what lines the hole is a wall of what was cut.
void giveSolids(const Object& cut, const Object& tool, std::optional<Object>& piece,
                std::optional<Object>& wall) {
    const SharedSolid solid = cutSolid(cut, tool, KeptPart::outside);
    if (piece) piece->solid = solid;
    if (!wall) return;
    wall->solid = isRoom(cut) != isRoom(tool) ? solidOf(tool) : movedSolid(solid, cut, tool);
    wall->cutsAsSolid = false;
}

// --- A room whose neighbour has changed ----------------------------------------------------------

bool standsAs(const Object& object, const Object& other) {
    return object.position == other.position && object.rotation == other.rotation;
}

// Faces that lie back to back enclose nothing, and yet the next cut would end at them.
Object withoutSheets(const Object& closedMesh) {
    Object turned = copyWholeObject(closedMesh);
    flipObjectFaces(turned, true);
    const std::optional<Object> rest =
        surfaceWithout(closedMesh, turned, precisionEpsilons.weldEpsilon);
    return rest && isClosed(*rest) ? mergedMesh(*rest) : copyWholeObject(closedMesh);
}

// A wall in one with a wall of the solid is not within it, whichever way the mesh looks.
bool hasFacesWithin(const Object& object, const PlacedSolid& solid) {
    const Object& shape = solid.solid->mesh();
    return std::ranges::all_of(std::array{Touch::grows, Touch::shrinks}, [&](Touch touch) {
        Plan plan;
        plan.a = KeptPart::inside;
        plan.touch = touch;
        plan.canSwap = false;
        const auto within = combine({object, object, object}, {*solid.place, shape, shape}, plan);
        return !within || within->a;
    });
}

// What an object has given up between two of its solids.
struct GivenUp {
    PlacedSolid before;
    SharedSolid after;
    std::shared_ptr<const Object> mesh, neighbour; // of before, and what stood beside it

    // Of two that were not joined yet, one has walls within the other, and each keeps its place.
    bool wasJoinedWith(const PlacedSolid& solidOfNeighbour) const {
        return !hasFacesWithin(*mesh, solidOfNeighbour) && !hasFacesWithin(*neighbour, before);
    }

    std::optional<Object> shape() const {
        return combineShapes(before, {*before.place, after}, cutPlan(KeptPart::outside));
    }
};

// Makes the solid of the neighbour: what is left of the whole one.
struct Remainder {
    PlacedSolid whole;
    std::vector<GivenUp> losses;

    Object operator()() const {
        PlacedSolid rest = whole;
        const auto solidFor = [&](std::optional<Object>& mesh) {
            return std::make_shared<const Solid>(std::move(*mesh), whole.solid->rank);
        };
        for (const GivenUp& loss : losses) {
            if (!loss.wasJoinedWith(rest)) continue;
            std::optional<Object> lost = loss.shape();
            if (lost) lost = withoutSheets(*lost);
            if (!lost || lost->faces.empty()) continue;
            const PlacedSolid tool(*loss.before.place, solidFor(lost));
            std::optional<Object> left = combineShapes(rest, tool, cutPlan(KeptPart::outside));
            if (left) left = withoutSheets(*left);
            if (left && !left->faces.empty()) rest.solid = solidFor(left);
        }
        return copyWholeObject(rest.solid->mesh());
    }
};

const Object& shapeOf(const Object& object) {
    return object.booleanSource() ? *object.booleanSource() : object;
}

} // namespace

BooleanRoles booleanRolesOf(const Object& a, const Object& b, BooleanOperation operation) {
    const bool isAdded = operation == BooleanOperation::add;
    if (isAdded && isRoom(a) == isRoom(b)) return BooleanRoles::joined;
    const bool cuts =
        isAdded || (operation == BooleanOperation::subtract && !isRoom(a) && !isRoom(b));
    return cuts ? BooleanRoles::aCutsB : BooleanRoles::bCutsA;
}

Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation) {
    const BooleanRoles roles = booleanRolesOf(a, b, operation);
    Plan plan = planFor(a, b, operation);
    if (roles == BooleanRoles::joined) {
        const SharedSolid solidA = solidOf(a), solidB = solidOf(b);
        // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
        plan.bMoves = solidB->rank > solidA->rank;
        plan.isWary = solidA->rank.isMixed || solidB->rank.isMixed || solidA->rank == solidB->rank;
        auto pieces = combine({a, a, a.solid ? solidA->mesh() : a},
                              {b, b, b.solid ? solidB->mesh() : b}, plan);
        if (pieces && pieces->a) pieces->a->solid = solidA;
        if (pieces && pieces->b) pieces->b->solid = solidB;
        return pieces;
    }
    auto pieces = combine({a, a, shapeOf(a)}, {b, b, shapeOf(b)}, plan);
    if (!pieces) return pieces;
    if (operation == BooleanOperation::split) {
        if (pieces->a) pieces->a->solid = cutSolid(a, b, KeptPart::outside);
        if (pieces->b) pieces->b->solid = cutSolid(a, b, KeptPart::inside);
    } else if (roles == BooleanRoles::bCutsA) {
        giveSolids(a, b, pieces->a, pieces->b);
    } else {
        giveSolids(b, a, pieces->b, pieces->a);
    }
    return pieces;
}

SharedSolid uniteSolids(const Object& a, const Object& b) {
    Plan plan;
    plan.a = plan.b = KeptPart::outside;
    plan.touch = Touch::grows;
    SolidRank rank = std::max(solidOf(a)->rank, solidOf(b)->rank);
    rank.isMixed = true;
    return combineSolids(a, b, plan, rank);
}

std::vector<SharedSolid> solidsBeside(const std::vector<const Object*>& neighbours,
                                      const Object& before, const Object& after) {
    const Box3 box = boxOf(before, *before.solid);
    const PlacedSolid solidBefore(before);
    const auto mesh = std::make_shared<const Object>(copyWholeObject(before));
    std::vector<SharedSolid> solids;
    for (const Object* neighbour : neighbours) {
        SharedSolid& solid = solids.emplace_back(neighbour->solid);
        const Remainder* earlier = solid->recipe<Remainder>();
        if (!boxOf(*neighbour, earlier ? *earlier->whole.solid : *solid).touches(box)) continue;
        Remainder remainder{PlacedSolid(*neighbour), {}};
        if (earlier && standsAs(*earlier->whole.place, *neighbour)) remainder = *earlier;
        std::vector<GivenUp>& losses = remainder.losses;
        // Of a corner that is dragged, only where it ends counts.
        if (!losses.empty() && losses.back().after == before.solid &&
            standsAs(*losses.back().before.place, before))
            losses.back().after = after.solid;
        else
            losses.push_back({solidBefore, after.solid, mesh,
                              std::make_shared<const Object>(copyWholeObject(*neighbour))});
        SolidRank rank = solid->rank;
        rank.isMixed = true;
        solid = std::make_shared<const Solid>(remainder, rank);
    }
    return solids;
}

} // namespace korvane
