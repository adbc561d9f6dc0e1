#include "modelling/booleans.h"

#include "modelling/folds.h"
#include "modelling/linings.h"
#include "modelling/placed_solids.h"
#include "modelling/tool_cut.h"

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

// A room that has lost a wall joins others as the room that it was.
SharedSolid solidToJoin(const Object& object) {
    const SharedSolid solid = solidOf(object);
    if (object.solid || isClosed(object)) return solid;
    std::optional<Object> guess = guessSolid(object);
    if (!guess) return solid;
    return keepingHoles(std::make_shared<const Solid>(*std::move(guess), solid->rank));
}

// With the walls that the neighbours no longer make needless, if its openings were moved.
std::optional<Object> closedAgain(const Object& room, const Object& partner,
                                  std::vector<const Object*> others) {
    if (!room.solid || !room.solid->rank.hasMovedOpenings) return std::nullopt;
    others.push_back(&partner);
    return withWallsBack(room, others);
}

// Where the partner is, a fold would be cut on one of its sides only.
std::optional<Object> withoutFoldsAt(const Object& partner, const Object& object) {
    const Object& shape = partner.solid ? partner.solid->mesh() : partner;
    const MeetingFrame there(partner, object.position), here(object, object.position);
    Box3 place;
    for (const Vertex& corner : shape.vertices)
        place.include(toPoint3(here.toLocal(there.fromLocal(corner.localPosition))));
    return withoutFoldsIn(place, object);
}

Result<BooleanPieces> join(const Object& a, const Object& b, Plan plan,
                           const std::vector<const Object*>& others) {
    const SharedSolid solidA = solidToJoin(a), solidB = solidToJoin(b);
    // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
    plan.bMoves = solidB->rank > solidA->rank;
    plan.isWary = solidA->rank.isMixed || solidB->rank.isMixed ||
                  solidA->rank.isOfSameSolid(solidB->rank) || solidA->tool || solidB->tool;
    const auto shapeIn = [](const Object& object, const Solid& solid) -> const Object& {
        return object.solid || !isClosed(object) ? solid.mesh() : object;
    };
    const auto wholeA = closedAgain(a, b, others), wholeB = closedAgain(b, a, others);
    Object liningsOfA = liningsIn(a, others, boxOf(b, b)),
           liningsOfB = liningsIn(b, others, boxOf(a, a));
    appendMesh(liningsWithin({b, solidB}, wholeA ? *wholeA : a, others), liningsOfB);
    appendMesh(liningsWithin({a, solidA}, wholeB ? *wholeB : b, others), liningsOfA);
    auto pieces = combine({a, wholeA ? *wholeA : a, shapeIn(a, *solidA), &liningsOfA},
                          {b, wholeB ? *wholeB : b, shapeIn(b, *solidB), &liningsOfB}, plan);
    if (!pieces) return pieces;
    pieces->areWallsBack = wholeA || wholeB;
    for (const auto& [piece, solid] : {std::pair(&pieces->a, &solidA), {&pieces->b, &solidB}}) {
        if (!*piece) continue;
        SolidRank rank = (*solid)->rank;
        rank.isMixed = rank.isMixed || pieces->isOrderTurned;
        (*piece)->solid = withRank(*solid, rank);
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
    const BooleanRoles roles = booleanRolesOf(a, b, operation);
    const Plan plan = planFor(a, b, operation);
    if (roles == BooleanRoles::joined) {
        const auto flatA = withoutFoldsAt(b, a), flatB = withoutFoldsAt(a, b);
        return join(flatA ? *flatA : a, flatB ? *flatB : b, plan, others);
    }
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

} // namespace korvane
