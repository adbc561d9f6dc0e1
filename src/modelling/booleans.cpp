// The mesh of an object is what is cut, and its shape decides what lies inside (see `Operand`).
// Where objects are joined or cut, that is the solid, or the mesh of one that is still whole;
// several that are joined around a tool have one shape there. A split goes by the mesh, or with
// ghosts on by the solid (`booleanSource`).
#include "modelling/booleans.h"

#include <algorithm>

#include "core/enclosure.h"
#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/partial_copies.h"
#include "modelling/lost_walls.h"
#include "modelling/outer_surface.h"
#include "modelling/placed_solids.h"
#include "modelling/tool_cut.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

// Of several rooms that became one object, or of a reshaped one: without the walls beyond its solid
// that stand in the partner. Nothing where it has none.
std::optional<Object> withoutWallsIn(const Object& partner, const Object& object) {
    if (!object.solid || !object.solid->isMixed) return std::nullopt;
    const PlacedSolid place(partner);
    const Object& solid = object.solid->mesh();
    const auto hasMore = [&](const Object& mesh) {
        const auto more = surfaceWithout(mesh, solid);
        return more && !more->faces.empty();
    };
    if (!hasMore(facesNear(place, object, object))) return std::nullopt;
    // Of the whole mesh: single walls do not show on which side it lies.
    const auto within = partOf(object, KeptPart::inside, place, Touch::grows);
    if (!within || !*within || !hasMore(**within)) return std::nullopt;
    auto rest = surfaceWithout(object, *surfaceWithout(**within, solid));
    if (rest) copyObjectState(object, *rest);
    return rest;
}

// Of a bevelled one, all that its solid has, too, and no more: the rest passes through that.
std::optional<Object> withoutCrossings(const Object& object) {
    if (!object.solid || !object.solid->isBevelled) return std::nullopt;
    Object whole = copyWholeObject(object), lost = lostWalls(object);
    setAllFaceTags(whole, 0);
    setAllFaceTags(lost, 1);
    appendMesh(lost, whole);
    const auto outer = outerSurfaceOf(whole);
    if (!outer || outer->faces.empty()) return std::nullopt;
    Object rest = duplicateTaggedFaces(*outer, 0);
    if (!isClosed(*outer))
        if (auto missing = surfaceWithout(object.solid->mesh(), *outer)) appendMesh(*missing, rest);
    copyObjectState(object, rest);
    return rest;
}

// An object as it is joined: closed, and looking as its partner.
class Joined {
public:
    Joined(const Object& object, const Object& partner) : object_(object) {
        changed_ = withoutCrossings(object);
        if (object.solid) isOpen_ = !enclosesSpace(object.solid->mesh());
        if (object.solid || isClosed(object)) return;
        changed_ = withClosedShape(object, partner);
        isOpen_ = !changed_;
        if (isOpen_) return;
        changed_ = withLostWalls(get());
    }

    const Object& get() const { return changed_ ? *changed_ : object_; }

    bool looksAs(const Joined& other) const {
        return isOpen_ || other.isOpen_ || looksInwards() == other.looksInwards();
    }
    bool looksInwards() const {
        return facesLookInwards(get().solid ? get().solid->mesh() : get());
    }

    bool isJoined() const {
        return object_.solid && std::ranges::any_of(object_.solid->joins, [](const Join& join) {
                   return join.role != Join::Role::tool;
               });
    }

    void turn() { flipObjectFaces(change(), true); }
    void leaveOutWallsIn(const Object& partner) {
        if (auto rest = withoutWallsIn(partner, get())) changed_ = std::move(rest);
    }

private:
    Object& change() {
        if (!changed_) changed_ = copyWholeObject(object_);
        return *changed_;
    }

    const Object& object_;
    std::optional<Object> changed_;
    bool isOpen_ = false; // no closed shape fits it: a knife, or a landscape
};

// Of two that look apart, one turns: not the one that is joined with others, which look as it does.
void lookAlike(Joined& a, Joined& b) {
    if (a.looksAs(b)) return;
    const bool wasAJoined = a.isJoined(), wasBJoined = b.isJoined();
    const bool staysA = wasAJoined == wasBJoined ? a.looksInwards() : wasAJoined;
    (staysA ? b : a).turn();
}

// The solid decides what lies inside; of the mesh is only taken what the solid loses.
Result<BooleanPieces> join(const Object& wholeA, const Object& wholeB) {
    Joined joinedA(wholeA, wholeB), joinedB(wholeB, wholeA);
    lookAlike(joinedA, joinedB);
    joinedA.leaveOutWallsIn(wholeB);
    joinedB.leaveOutWallsIn(wholeA);
    const Object &a = joinedA.get(), &b = joinedB.get();
    const SharedSolid solidA = solidOf(a), solidB = solidOf(b);
    // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
    Plan plan = unionPlan();
    plan.bMoves = solidB->rank > solidA->rank;
    const auto operandOf = [](const Object& object, const SharedSolid& solid) -> Operand {
        return {object, object, object.solid || !isClosed(object) ? solid->mesh() : object};
    };
    auto pieces = combine(operandOf(a, solidA), operandOf(b, solidB), plan);
    if (!pieces) return pieces;
    const auto role =
        pieces->isACut || pieces->isBCut ? std::optional(Join::Role::joined) : std::nullopt;
    const auto giveSolid = [&](std::optional<Object>& piece, const Object& object,
                               const SharedSolid& solid, const Object& partner,
                               const SharedSolid& other) {
        if (!piece) return;
        piece->solid = withJoin(solid, object, *other, partner, role);
    };
    giveSolid(pieces->a, a, solidA, b, solidB);
    giveSolid(pieces->b, b, solidB, a, solidA);
    return pieces;
}

// Of merged ones that stand in each other, and of one that was bevelled alone.
std::optional<Object> outerShapeOf(const Object& object) {
    if (object.solid || !isClosed(object)) return std::nullopt;
    auto outer = outerSurfaceOf(object, true);
    if (!outer || outer->faces.empty() || !isClosed(*outer)) return std::nullopt;
    copyObjectState(object, *outer);
    return outer;
}

Result<BooleanPieces> combineObjects(const Object& a, const Object& b, BooleanOperation operation,
                                     const std::vector<const Object*>& others, BooleanRoles roles) {
    if (roles == BooleanRoles::joined) return join(a, b);
    if (roles == BooleanRoles::aCutsB) {
        auto pieces = cutOut(b, a, others);
        if (pieces) std::swap(pieces->a, pieces->b), std::swap(pieces->isACut, pieces->isBCut);
        return pieces;
    }
    if (operation != BooleanOperation::split) return cutOut(a, b, others);
    Plan plan;
    plan.a = KeptPart::outside;
    plan.splitsA = true;
    const auto shapeOf = [](const Object& object) -> const Object& {
        return object.booleanSource() ? *object.booleanSource() : object;
    };
    auto pieces = combine({a, a, shapeOf(a)}, {b, b, shapeOf(b)}, plan);
    if (!pieces) return pieces;
    const auto keepOpen = [&](std::optional<Object>& piece, KeptPart kept) {
        if (!piece) return;
        piece->solid = cutSolid(a, b, kept);
        piece->solid = stayingOpen(*piece);
    };
    keepOpen(pieces->a, KeptPart::outside);
    keepOpen(pieces->b, KeptPart::inside);
    return pieces;
}

} // namespace

BooleanRoles booleanRolesOf(bool isARoom, bool isBRoom, BooleanOperation operation) {
    const bool isAdded = operation == BooleanOperation::add;
    if (isAdded && isARoom == isBRoom) return BooleanRoles::joined;
    const bool cuts = isAdded || (operation == BooleanOperation::subtract && !isARoom && !isBRoom);
    return cuts ? BooleanRoles::aCutsB : BooleanRoles::bCutsA;
}

Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation,
                                        const std::vector<const Object*>& others,
                                        std::optional<BooleanRoles> known) {
    const BooleanRoles roles = known ? *known : booleanRolesOf(isEmpty(a), isEmpty(b), operation);
    auto pieces = combineObjects(a, b, operation, others, roles);
    if (pieces) return pieces;
    const auto outerA = outerShapeOf(a), outerB = outerShapeOf(b);
    if (!outerA && !outerB) return pieces;
    auto again =
        combineObjects(outerA ? *outerA : a, outerB ? *outerB : b, operation, others, roles);
    return again ? std::move(again) : std::move(pieces);
}

} // namespace korvane
