#include "modelling/tool_cut.h"

#include <algorithm>

#include "core/box.h"
#include "core/flip.h"
#include "modelling/placed_solids.h"
#include "modelling/primitives.h"

namespace korvane {
namespace {

// The rest of large rooms takes time: what there is of the solid within a block around the tool,
// which shares no plane with that. All of it where the part would be most of it, or not closed.
Object partAround(const PlacedSolid& tool, const Object& object) {
    Object part = copyWholeObject(*placeOf(object));
    const Object& mesh = (part.solid = solidOf(object))->mesh();
    if (2 * facesNear(tool, object, mesh).faces.size() > mesh.faces.size()) return part;
    const auto [low, high] = boundingBox(tool.solid->mesh());
    const Vec3 size = (high - low) + Vec3{1, 1, 1} * (0.05f * lengthVec3(high - low));
    Object block = buildBoxMesh(size.x, size.y, size.z);
    for (Vertex& corner : block.vertices) corner.localPosition += (low + high) * 0.5f;
    auto near = combineShapes({*tool.place, solidOf(block)}, PlacedSolid(object),
                              cutPlan(KeptPart::inside));
    if (!near || near->faces.empty()) return part;
    moveToAxes(*near, *tool.place, object);
    part.solid = std::make_shared<const Solid>(*std::move(near), *part.solid);
    return part;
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
        const auto isJoined = [&](const Object* other) {
            const Join* join = joinWith(body, *other);
            return join && join->role == Join::Role::joined;
        };
        return !others.empty() && !isJoined(&object) && std::ranges::none_of(others, isJoined);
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
    const PlacedSolid place(tool, solid ? solid : solidOf(tool));
    Object all;
    if (!others.empty()) all = partAround(place, object);
    for (const Object* other : others) all.solid = uniteSolids(all, partAround(place, *other));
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
    const bool isTurned = isRoom(object) == isRoom(tool);
    if (isTurned) flipObjectFaces(*left, true);
    left->solid = isTurned ? flippedSolid(solid) : solid;
    left->cutsAsSolid = false;
    for (const auto& [body, itsSolid] : known)
        left->solid = withJoin(left->solid, tool, *itsSolid, *body, Join::Role::tool);
    return pieces;
}

} // namespace korvane
