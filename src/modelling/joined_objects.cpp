#include "modelling/joined_objects.h"

#include <algorithm>

#include "core/flip.h"
#include "core/precision.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

// --- One that has changed ------------------------------------------------------------------------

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

// Around the solid, which has not to be made for that.
Box3 reachOf(const Object& object) {
    const Remainder* made = object.solid->recipe<Remainder>();
    return boxOf(object, (made ? made->whole.solid : object.solid)->mesh());
}

// --- In the place of a tool ----------------------------------------------------------------------

bool looksInwards(const Object& closedMesh) {
    return SolidMesh(closedMesh, MeetingFrame(closedMesh, {}), precisionEpsilons.weldEpsilon,
                     Facing::unknown)
        .isFlipped;
}

// Where an object may be open to the other one: what its solid has and its mesh lacks, and no wall
// of the other closes from behind.
std::optional<Object> openingsOf(const Object& object, const Object& other) {
    const Object& solid = object.solid->mesh();
    constexpr double tolerance = precisionEpsilons.weldEpsilon;
    std::optional<Object> openings = surfaceWithout(solid, object, tolerance);
    if (!openings || openings->faces.empty()) return std::nullopt;
    Object walls = copyWholeObject(other);
    moveToAxes(walls, other, object);
    if (looksInwards(solid) == looksInwards(other.solid->mesh())) flipObjectFaces(walls, true);
    openings = surfaceWithout(*openings, walls, tolerance);
    if (!openings || openings->faces.empty()) return std::nullopt;
    openings->position = object.position;
    openings->rotation = object.rotation;
    return openings;
}

} // namespace

bool areJoinedWithin(const Object& tool, const Object& a, const Object& b) {
    const PlacedSolid place(tool);
    const auto isOpenTo = [&](const Object& from, const Object& to) {
        const std::optional<Object> openings = openingsOf(from, to);
        return openings && std::ranges::any_of(bothTouches, [&](Touch touch) {
                   const auto part = partOf(*openings, KeptPart::inside, place, touch);
                   return part && *part &&
                          std::ranges::any_of(bothTouches, [&](Touch touchOfOther) {
                              const auto common =
                                  partOf(**part, KeptPart::inside, PlacedSolid(to), touchOfOther);
                              return common && *common;
                          });
               });
    };
    const auto hasWallIn = [&](const Object& from, const Object& to) {
        const auto part = partOf(from, KeptPart::inside, place, Touch::shrinks);
        return part && *part && hasFacesWithin(**part, PlacedSolid(to));
    };
    return (isOpenTo(a, b) || isOpenTo(b, a)) && !hasWallIn(a, b) && !hasWallIn(b, a);
}

std::vector<size_t> findJoinedWithin(const Object& tool, const Object& object,
                                     const std::vector<const Object*>& others) {
    std::vector<size_t> joined;
    // A tool that is joined with others of the kind lacks faces itself, and each of those adds its
    // own when it is cut out.
    const bool lacksFaces = tool.solid ? isRoom(tool) == isRoom(object) : !isClosed(tool);
    if (!object.solid || lacksFaces) return joined;
    const Box3 box = boxOf(tool, solidOf(tool)->mesh());
    std::vector<const Object*> reached{&object};
    for (size_t next = 0; next < reached.size(); ++next) {
        for (size_t i = 0; i < others.size(); ++i) {
            const Object& other = *others[i];
            if (std::ranges::count(reached, &other) || !other.solid ||
                isRoom(other) != isRoom(object) || !boxOf(other, other).touches(box) ||
                !reachOf(other).touches(box) || !areJoinedWithin(tool, *reached[next], other))
                continue;
            reached.push_back(&other);
            joined.push_back(i);
        }
    }
    return joined;
}

std::vector<SharedSolid> solidsBeside(const std::vector<const Object*>& neighbours,
                                      const Object& before, const Object& after) {
    const Box3 box = boxOf(before, before.solid->mesh());
    const PlacedSolid solidBefore(before);
    const auto mesh = std::make_shared<const Object>(copyWholeObject(before));
    std::vector<SharedSolid> solids;
    for (const Object* neighbour : neighbours) {
        SharedSolid& solid = solids.emplace_back(neighbour->solid);
        const Remainder* earlier = solid->recipe<Remainder>();
        if (!reachOf(*neighbour).touches(box)) continue;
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
