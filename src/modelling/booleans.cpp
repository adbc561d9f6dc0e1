#include "modelling/booleans.h"

#include "core/flip.h"
#include "modelling/joined_objects.h"
#include "modelling/linings.h"
#include "modelling/placed_solids.h"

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

const Object& shapeOf(const Object& object) {
    return object.booleanSource() ? *object.booleanSource() : object;
}

// The shape with which a tool cuts, however often it was cut out of others like the object already.
// Null when it is whole, or joined with others that cut beside it.
SharedSolid ownSolidOf(const Object& tool, const Object& object) {
    if (!tool.solid) return nullptr;
    if (isRoom(tool) == isRoom(object)) return tool.solid->tool;
    return tool.solid->tool ? nullptr : tool.solid;
}

SharedSolid turnedSolid(const SharedSolid& solid) {
    const auto make = [solid] {
        Object mesh = copyWholeObject(solid->mesh());
        flipObjectFaces(mesh, true);
        return mesh;
    };
    return std::make_shared<const Solid>(make, solid->rank);
}

Result<BooleanPieces> cutOut(const Object& object, const Object& given, const Plan& plan,
                             const std::vector<const Object*>& others) {
    const SharedSolid own = ownSolidOf(given, object);
    Object tool = copyWholeObject(given);
    if (own) tool.solid = own;
    const Lining lining = liningOf(tool, object, others);
    const bool isDone =
        own && object.solid
            ? lining != Lining::partly && !haveSpaceInCommon(PlacedSolid(tool), PlacedSolid(object))
            : lining == Lining::wholly && !tool.booleanSource();
    const bool isSameKind = isRoom(tool) == isRoom(object);
    const std::vector<const Object*> none;
    const bool hasLostWalls =
        own && !isDone &&
        (isSameKind || lining != Lining::none || linesHoles(tool, isRoom(object), others));
    const auto whole =
        hasLostWalls ? withLostWalls(tool, isSameKind ? none : others) : std::optional<Object>();
    const auto cut = [&](const Object& part, const Object& shape) {
        const Operand body{part, part, shape},
            cutter{tool, whole ? *whole : tool, own ? own->mesh() : shapeOf(tool)};
        return plan.isToolA() ? combine(cutter, body, plan) : combine(body, cutter, plan);
    };
    const auto pieceOf = [&](BooleanPieces& pieces) -> std::optional<Object>& {
        return plan.isToolA() ? pieces.b : pieces.a;
    };
    const auto wallOf = [&](BooleanPieces& pieces) -> std::optional<Object>& {
        return plan.isToolA() ? pieces.a : pieces.b;
    };
    if (isDone) {
        BooleanPieces untouched;
        pieceOf(untouched) = copyWholeObject(object);
        return untouched;
    }
    Object level = copyWholeObject(*placeOf(object));
    level.solid = solidOf(object);
    const SharedSolid rest = cutSolid(level, tool, KeptPart::outside);
    SharedSolid restOfAll = rest;
    const bool isWhole = own || (!tool.solid && isClosed(tool));
    std::vector<size_t> joined =
        isWhole ? findJoinedWithin(tool, object, others) : std::vector<size_t>();
    if (!joined.empty()) {
        auto alone = cut(object, object.solid->mesh());
        if (alone && !wallOf(*alone)) joined.clear(); // the tool only touches the object
    }
    // All are cut as parts of one shape, so that the tool keeps what lies in any of them.
    for (const size_t i : joined) level.solid = uniteSolids(level, *others[i]);
    if (!joined.empty()) restOfAll = cutSolid(level, tool, KeptPart::outside);

    auto pieces = cut(object, joined.empty() ? shapeOf(object) : level.solid->mesh());
    if (!pieces) return pieces;
    for (const size_t i : joined) {
        auto both = cut(*others[i], movedSolid(level.solid, object, *others[i])->mesh());
        if (!both) return both;
        std::optional<Object>& piece = pieceOf(*both);
        if (piece) piece->solid = cutSolid(*others[i], tool, KeptPart::outside);
        pieces->others.push_back({i, std::move(piece)});
    }
    if (auto& piece = pieceOf(*pieces)) piece->solid = rest;
    if (auto& wall = wallOf(*pieces)) {
        // In a body, a room stays one of its own. Otherwise what lines the hole is a wall of what
        // was cut.
        const SharedSolid itself =
            own || !isWhole || !isSameKind ? own : turnedSolid(solidOf(tool));
        wall->solid = isSameKind ? movedSolid(restOfAll, object, tool, itself) : solidOf(tool);
        wall->cutsAsSolid = false;
        if (own) keepLinings(tool, object, others, *wall);
    }
    return pieces;
}

// A room that has lost a wall joins others as the room that it was.
SharedSolid solidToJoin(const Object& object) {
    const SharedSolid solid = solidOf(object);
    if (object.solid || isClosed(object)) return solid;
    std::optional<Object> guess = guessSolid(object);
    return guess ? std::make_shared<const Solid>(*std::move(guess), solid->rank) : solid;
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
    Plan plan = planFor(a, b, operation);
    if (roles == BooleanRoles::joined) {
        const SharedSolid solidA = solidToJoin(a), solidB = solidToJoin(b);
        // Whichever is a: if three objects share a floor, one of them keeps it through all cuts.
        plan.bMoves = solidB->rank > solidA->rank;
        plan.isWary = solidA->rank.isMixed || solidB->rank.isMixed || solidA->rank == solidB->rank;
        const auto shape = [](const Object& object, const Solid& solid) -> const Object& {
            return object.solid || !isClosed(object) ? solid.mesh() : object;
        };
        const auto withWalls = [&](const Object& object, const Object& other) {
            if (!object.solid || !object.solid->hasMovedOpenings) return std::optional<Object>();
            std::vector<const Object*> all = others;
            all.push_back(&other);
            return withWallsBack(object, all);
        };
        const auto wholeA = withWalls(a, b), wholeB = withWalls(b, a);
        auto pieces = combine({a, wholeA ? *wholeA : a, shape(a, *solidA)},
                              {b, wholeB ? *wholeB : b, shape(b, *solidB)}, plan);
        if (pieces && pieces->a) pieces->a->solid = withMovedOpenings(solidA, false);
        if (pieces && pieces->b) pieces->b->solid = withMovedOpenings(solidB, false);
        return pieces;
    }
    if (operation == BooleanOperation::add || operation == BooleanOperation::subtract)
        return roles == BooleanRoles::bCutsA ? cutOut(a, b, plan, others)
                                             : cutOut(b, a, plan, others);
    auto pieces = combine({a, a, shapeOf(a)}, {b, b, shapeOf(b)}, plan);
    if (!pieces) return pieces;
    const bool isSplit = operation == BooleanOperation::split;
    if (pieces->a)
        pieces->a->solid = cutSolid(a, b, isSplit ? KeptPart::outside : KeptPart::inside);
    if (pieces->b) {
        const SharedSolid inside = cutSolid(a, b, KeptPart::inside);
        pieces->b->solid = isSplit ? inside : movedSolid(inside, a, b);
    }
    return pieces;
}

} // namespace korvane
