#include "modelling/tool_cut.h"

#include <algorithm>

#include "core/flip.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

bool areJoined(const Object& a, const Object& b) {
    const Join* join = joinWith(a, b);
    return join && join->role == Join::Role::joined;
}

} // namespace

Result<BooleanPieces> cutOut(const Object& object, const Object& tool,
                             const std::vector<const Object*>& others) {
    // Of a knife, nobody knows what lies within.
    const SharedSolid solid = tool.solid || isClosed(tool) ? solidOf(tool) : nullptr;
    Plan plan = cutPlan(KeptPart::outside);
    plan.turnsTool = false;
    const auto shapeOf = [](const Object& shape) -> const Object& {
        return shape.solid ? shape.solid->mesh() : shape;
    };
    // Two houses side by side both have a wall where they touch. Joined ones have none there.
    const auto standsAlone = [&](const Object& body) {
        return !others.empty() && !areJoined(body, object) &&
               std::ranges::none_of(others,
                                    [&](const Object* other) { return areJoined(body, *other); });
    };
    // What is left of the tool takes the corners of one object after the other.
    std::optional<Object> wall;
    std::vector<std::pair<const Object*, SharedSolid>> known;
    const auto cut = [&](const Object& body, const Object& shape) -> Result<BooleanPieces> {
        const Operand cutBody{body, body, shape}, cutter{tool, wall ? *wall : tool, shapeOf(tool)};
        auto both = combine(cutBody, cutter, plan);
        if (!both) return both;
        std::optional<Object>& piece = both->a;
        if (standsAlone(body))
            if (auto own = combine({body, body, shapeOf(body)}, cutter, plan))
                piece = std::move(own->a);
        if (piece) piece->solid = solid ? solidOf(body) : body.solid;
        if (solid && piece && (both->b || both->isACut)) {
            known.emplace_back(&body, piece->solid);
            piece->solid = withJoin(piece->solid, body, *solid, tool, Join::Role::cut);
        }
        return both;
    };
    Object all;
    if (!others.empty()) {
        all = copyWholeObject(*placeOf(object));
        all.solid = solidOf(object);
    }
    for (const Object* other : others) all.solid = uniteSolids(all, *other);
    auto pieces = cut(object, others.empty() ? shapeOf(object) : all.solid->mesh());
    if (!pieces) return pieces;
    std::optional<Object>& left = pieces->b;
    for (size_t i = 0; i < others.size() && left; ++i) {
        wall = std::move(left);
        auto both = cut(*others[i], movedSolid(all.solid, object, *others[i])->mesh());
        if (!both) return both;
        left = std::move(both->b);
        pieces->others.push_back({i, std::move(both->a), both->isACut});
    }
    if (!left) return pieces;
    // What no wall covers any more stays: the top of a pillar in a court without a ceiling.
    for (const auto& [body, itsSolid] : known) {
        if (!itsSolid->openings) continue;
        const Object covered = withoutWalls(tool, surfaceOf({*body, itsSolid->openings}));
        if (const auto bare = surfaceWithout(tool, covered))
            if (const auto more = surfaceWithout(*bare, *left)) appendMesh(*more, *left);
    }
    // What lines the hole looks as the object does.
    left->solid = solid;
    if (isRoom(object) == isRoom(tool)) flipObjectFaces(*left, true);
    left->cutsAsSolid = false;
    for (const auto& [body, itsSolid] : known)
        left->solid = withJoin(left->solid, tool, *itsSolid, *body, Join::Role::tool);
    return pieces;
}

} // namespace korvane
