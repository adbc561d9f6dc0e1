#include "modelling/placed_solids.h"

#include <algorithm>
#include <cmath>

#include "core/flip.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

// As a had it where the two make nothing closed.
SharedSolid combineSolids(const Object& a, const Object& b, const Plan& plan, SolidState state,
                          SharedSolid openings) {
    const auto make = [=, a = PlacedSolid(a), b = PlacedSolid(b)] {
        std::optional<Object> whole = combineShapes(a, b, plan);
        return whole && !whole->faces.empty() ? std::move(*whole)
                                              : copyWholeObject(a.solid->mesh());
    };
    return std::make_shared<const Solid>(make, state, std::move(openings));
}

} // namespace

bool isRoom(const Object& object) {
    const Object& shape = object.solid ? object.solid->mesh() : object;
    return isEmpty(object) == (facesLookInwards(shape) || !enclosesSpace(shape));
}

bool isCourt(const Object& object) {
    // What lines a hole in a body is seen from within, too.
    const auto isOpened = [](const Join& join) { return join.role != Join::Role::tool; };
    return !isEmpty(object) && object.solid && std::ranges::any_of(object.solid->joins, isOpened) &&
           isRoom(object);
}

std::shared_ptr<const Object> placeOf(const Object& object) {
    Object place;
    place.position = object.position;
    place.rotation = object.rotation;
    place.attribute = object.attribute;
    return std::make_shared<const Object>(std::move(place));
}

Box boxInWorld(const Object& place, const Object& mesh) {
    const Matrix4 placement = composePlacement(place).positions;
    std::optional<Box> box;
    for (const Vertex& corner : mesh.vertices) {
        const Vec3 point = transformPointMatrix4(corner.localPosition, placement);
        if (!box) box = {point, point};
        box->include(point);
    }
    return box.value_or(Box()).grown(float(roundingOf(place) + roundingOf(mesh)));
}

Object facesNear(const PlacedSolid& tool, const Object& object, const Object& mesh) {
    const MeetingFrame there(object, {}), here(*tool.place, {});
    const auto margin = float(4 * std::max(roundingOf(object), roundingOf(*tool.place)));
    return facesWithin(boundingBox(tool.solid->mesh()).grown(margin), mesh,
                       [&](Vec3 corner) { return here.toLocal(there.fromLocal(corner)); });
}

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

SharedSolid movedSolid(const SharedSolid& solid, const Object& from, const Object& to) {
    if (!solid) return nullptr;
    return std::make_shared<const Solid>(
        [=, from = placeOf(from), to = placeOf(to)] {
            Object moved = copyWholeObject(solid->mesh());
            moveToAxes(moved, *from, *to);
            return moved;
        },
        *solid, movedSolid(solid->openings, from, to));
}

Plan cutPlan(KeptPart kept) {
    Plan plan;
    plan.a = kept;
    plan.b = KeptPart::inside;
    return plan;
}

SharedSolid cutSolid(const Object& object, const Object& tool, KeptPart kept) {
    if (!tool.solid && !isClosed(tool)) return nullptr;
    const SharedSolid solid = solidOf(object);
    return combineSolids(object, tool, cutPlan(kept), *solid, solid->openings);
}

Plan unionPlan() {
    Plan plan;
    plan.a = plan.b = KeptPart::outside;
    plan.touch = Touch::grows;
    return plan;
}

SharedSolid uniteSolids(const Object& a, const Object& b) {
    const SharedSolid solidA = solidOf(a), solidB = solidOf(b);
    SolidState state = solidA->rank < solidB->rank ? *solidB : *solidA;
    state.isMixed = true;
    const std::vector<Join>& more = (solidA->rank < solidB->rank ? solidA : solidB)->joins;
    state.joins.insert(state.joins.end(), more.begin(), more.end());
    SharedSolid openings = solidA->openings;
    if (const SharedSolid its = solidB->openings)
        openings = withOpenings(solidA, a, surfaceOf({b, its}))->openings;
    return combineSolids(a, b, unionPlan(), state, openings);
}

Result<std::optional<Object>> partOf(const Object& surface, KeptPart kept, const PlacedSolid& solid,
                                     Touch touch) {
    const Object& shape = solid.solid->mesh();
    Plan plan;
    plan.a = kept;
    plan.touch = touch;
    plan.turnsTool = false;
    auto within = combine({surface, surface, surface}, {*solid.place, shape, shape}, plan);
    if (!within) return within.refusal();
    return std::move(within->a);
}

bool hasFacesWithin(const Object& object, const PlacedSolid& solid) {
    return std::ranges::all_of(bothTouches, [&](Touch touch) {
        const auto part = partOf(object, KeptPart::inside, solid, touch);
        return !part || *part;
    });
}

Object surfaceOf(const PlacedSolid& solid) {
    Object surface = copyWholeObject(solid.solid->mesh());
    surface.position = solid.place->position;
    surface.rotation = solid.place->rotation;
    surface.attribute = solid.place->attribute;
    return surface;
}

bool mayTouch(const PlacedSolid& a, const PlacedSolid& b) {
    return boxInWorld(*a.place, a.solid->mesh()).touches(boxInWorld(*b.place, b.solid->mesh()));
}

bool standsIn(const Object& tool, const Object& object) {
    const PlacedSolid itself(tool), place(object);
    return mayTouch(itself, place) &&
           (hasFacesWithin(surfaceOf(itself), place) || hasFacesWithin(surfaceOf(place), itself));
}

bool shareRim(const Object& a, const Object& b) {
    const auto isGuessed = [](const Object& one) {
        return !one.solid ||
               std::ranges::count(one.solid->mesh().faces, unknownTexture, &Face::texture);
    };
    if (!isGuessed(a) && !isGuessed(b)) return false;
    const Object &newer = a.solid ? b : a, &other = a.solid ? a : b;
    if (isClosed(newer) || isClosed(other)) return false; // most are new and small
    Object both = copyWholeObject(b);
    if (isEmpty(a) != isEmpty(b)) flipObjectFaces(both, true); // they look apart
    moveToAxes(both, b, a);
    appendMesh(a, both);
    const auto openEdges = [tolerance = float(roundingOf(a))](const Object& mesh) {
        const WeldedMesh joined(mesh, tolerance);
        return findOpenEdges(joined.faces, joined.vertexAt.size()).size();
    };
    constexpr size_t fewest = 2; // edges at a corner of the hole; each was open twice
    return openEdges(a) + openEdges(b) >= openEdges(both) + 2 * fewest;
}

Object withoutWalls(const Object& surface, const Object& walls) {
    Object cover = copyWholeObject(walls);
    moveToAxes(cover, walls, surface);
    appendMesh(duplicateObjectFlipped(cover), cover);
    auto rest = surfaceWithout(surface, cover);
    return rest ? *std::move(rest) : copyWholeObject(surface);
}

} // namespace korvane
