// The mesh of an object is what is cut, and its shape decides what lies inside (see `Operand`):
//
//                      mesh                        shape
//   joined             with the walls it needs     its solid, or the mesh while that is whole
//   a tool             with all that cuts took     what it was before the first of them
//   cut by a tool      as it is                    the mesh, or all solids that are joined there
//   split, intersect   as it is                    the mesh
//
// With ghosts on, an object has its solid as its shape wherever this says the mesh
// (`booleanSource`).
#include "modelling/booleans.h"

#include "core/enclosure.h"
#include "core/flip.h"
#include "modelling/folds.h"
#include "modelling/linings.h"
#include "modelling/placed_solids.h"
#include "modelling/tool_cut.h"
#include "modelling/united_parts.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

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

// With the walls that the neighbours no longer make needless, if its openings were moved.
std::optional<Object> restoredMesh(const Object& room, const Object& partner,
                                   std::vector<const Object*> others) {
    if (!room.solid || !room.solid->hasMovedOpenings) return std::nullopt;
    others.push_back(&partner);
    return withWallsBack(room, others);
}

// Where the partner is, a fold would be cut on one of its sides only. Only joined objects that were
// reshaped have some.
std::optional<Object> withoutFoldsAt(const Object& partner, const Object& object) {
    if (!object.solid || !object.solid->isMixed) return std::nullopt;
    const Object& shape = partner.solid ? partner.solid->mesh() : partner;
    const MeetingFrame there(partner, object.position), here(object, object.position);
    Box3 place;
    for (const Vertex& corner : shape.vertices)
        place.include(toPoint3(here.toLocal(there.fromLocal(corner.localPosition))));
    return withoutFoldsIn(place, object);
}

// An object as it is joined: closed, without folds, and looking as its partner.
class Joined {
public:
    explicit Joined(const Object& object) : object_(object) {
        if (object.solid) isOpen_ = !enclosesSpace(object.solid->mesh());
        if (object.solid || isClosed(object)) return;
        changed_ = withoutCracks(object);
        if (changed_) return;
        auto shape = closedShapeOf(object);
        isOpen_ = !shape;
        if (isOpen_) return;
        change().solid = std::make_shared<const Solid>(*std::move(shape), *solidOf(object));
        change().solid = withOpenings(get().solid, get(), missingWalls(get()));
    }

    const Object& get() const { return changed_ ? *changed_ : object_; }

    bool looksAs(const Joined& other) const {
        return isOpen_ || other.isOpen_ || looksInwards() == other.looksInwards();
    }
    bool looksInwards() const {
        return facesLookInwards(get().solid ? get().solid->mesh() : get());
    }

    bool hasGivenWallsAway() const { return object_.solid && withLostWalls(object_, {}); }

    void turn() { flipObjectFaces(change(), true); }
    void leaveOutFoldsAt(const Object& partner) {
        if (auto flat = withoutFoldsAt(partner, get())) changed_ = std::move(flat);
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
    const bool wasAJoined = a.hasGivenWallsAway(), wasBJoined = b.hasGivenWallsAway();
    const bool staysA = wasAJoined == wasBJoined ? a.looksInwards() : wasAJoined;
    (staysA ? b : a).turn();
}

// One of two objects that are joined. Its solid decides what lies inside; of its mesh is only taken
// what the solid loses.
struct Side {
    Side(const Object& itself, const Object& partner, const std::vector<const Object*>& others)
        : object(itself), solid(solidOf(itself)), restored(restoredMesh(itself, partner, others)),
          linings(liningsIn(itself, others, boxOf(partner, partner))) {}

    const Object& mesh() const { return restored ? *restored : object; }
    const Object& shape() const {
        return object.solid || !isClosed(object) ? solid->mesh() : object;
    }
    Operand operand() const { return {object, mesh(), shape(), &linings}; }

    const Object& object;
    SharedSolid solid;
    std::optional<Object> restored; // with the walls that it gets back
    Object linings;
};

Result<BooleanPieces> join(const Object& wholeA, const Object& wholeB, Plan plan,
                           const std::vector<const Object*>& others) {
    Joined joinedA(wholeA), joinedB(wholeB);
    lookAlike(joinedA, joinedB);
    joinedA.leaveOutFoldsAt(wholeB);
    joinedB.leaveOutFoldsAt(wholeA);
    const Object &objectA = joinedA.get(), &objectB = joinedB.get();
    Side a(objectA, objectB, others), b(objectB, objectA, others);
    appendMesh(borrowedWallsWithin({b.object, b.solid}, b.mesh(), a.mesh(), others), b.linings);
    appendMesh(borrowedWallsWithin({a.object, a.solid}, a.mesh(), b.mesh(), others), a.linings);
    // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
    plan.bMoves = b.solid->rank > a.solid->rank;
    plan.isWary = a.solid->isMixed || b.solid->isMixed || a.solid->rank == b.solid->rank ||
                  a.solid->tool || b.solid->tool;
    auto pieces = combine(a.operand(), b.operand(), plan);
    if (!pieces) return pieces;
    pieces->areWallsBack = a.restored || b.restored;
    for (const auto& [piece, side] : {std::pair(&pieces->a, &a), {&pieces->b, &b}}) {
        if (!*piece) continue;
        SolidState state = *side->solid;
        state.isMixed = state.isMixed || pieces->isOrderTurned;
        (*piece)->solid = withState(side->solid, state);
    }
    return pieces;
}

Result<BooleanPieces> combineObjects(const Object& a, const Object& b, BooleanOperation operation,
                                     const std::vector<const Object*>& others) {
    const BooleanRoles roles = booleanRolesOf(a, b, operation);
    const Plan plan = planFor(a, b, operation);
    if (roles == BooleanRoles::joined) return join(a, b, plan, others);
    if (operation == BooleanOperation::add || operation == BooleanOperation::subtract)
        return ToolCut(plan.isToolA() ? b : a, plan.isToolA() ? a : b, plan, others).run();
    auto pieces = combine({a, a, shapeOf(a)}, {b, b, shapeOf(b)}, plan);
    if (!pieces) return pieces;
    const bool isSplit = operation == BooleanOperation::split;
    const auto partOfA = [&](KeptPart part) { return keepingHoles(cutSolid(a, b, part)); };
    if (pieces->a) pieces->a->solid = partOfA(isSplit ? KeptPart::outside : KeptPart::inside);
    if (pieces->b) {
        const SharedSolid inside = partOfA(KeptPart::inside);
        pieces->b->solid = isSplit ? inside : movedSolid(inside, a, b);
    }
    return pieces;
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
                                        BooleanOperation operation,
                                        const std::vector<const Object*>& others) {
    auto pieces = combineObjects(a, b, operation, others);
    if (pieces) return pieces;
    const auto unitedA = withPartsUnited(a), unitedB = withPartsUnited(b);
    if (!unitedA && !unitedB) return pieces;
    auto again = combineObjects(unitedA ? *unitedA : a, unitedB ? *unitedB : b, operation, others);
    return again ? std::move(again) : std::move(pieces);
}

} // namespace korvane
