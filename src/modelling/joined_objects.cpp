#include "modelling/joined_objects.h"

#include <algorithm>

#include "core/flip.h"
#include "core/precision.h"
#include "modelling/folds.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

using Touch = SurfaceCrossing::Touch;

// --- One that has changed ------------------------------------------------------------------------

bool standsAs(const Object& object, const Object& other) {
    return object.position == other.position && object.rotation == other.rotation;
}

bool hasSameMesh(const Object& object, const Object& other) {
    return standsAs(object, other) &&
           std::ranges::equal(object.vertices, other.vertices, {}, &Vertex::localPosition,
                              &Vertex::localPosition) &&
           std::ranges::equal(object.faces, other.faces, {}, &Face::indices, &Face::indices);
}

// As few faces as it needs, and none for nothing.
Object flatMesh(std::optional<Object> mesh) {
    if (auto flat = mesh ? withoutFolds(*mesh) : std::nullopt) return mergedMesh(*flat);
    return mesh ? *std::move(mesh) : Object();
}

// What an object has given up between two of its solids.
SharedSolid lostBetween(const PlacedSolid& before, const SharedSolid& after) {
    const auto make = [=] {
        return flatMesh(combineShapes(before, {*before.place, after}, cutPlan(KeptPart::outside)));
    };
    return std::make_shared<const Solid>(make, SolidState());
}

struct GivenUp {
    PlacedSolid before;
    SharedSolid after, lost;
    std::shared_ptr<const Object> mesh, neighbour; // of before, and what stood beside it

    // Of two that were not joined yet, one has walls within the other, and each keeps its place.
    bool wasJoinedWith(const PlacedSolid& solidOfNeighbour) const {
        return !hasFacesWithin(*mesh, solidOfNeighbour) && !hasFacesWithin(*neighbour, before);
    }
};

// Makes the solid of the neighbour: what is left of the whole one.
struct Remainder {
    PlacedSolid whole;
    std::vector<GivenUp> losses;

    Object operator()() const {
        PlacedSolid rest = whole;
        for (const GivenUp& loss : losses) {
            if (loss.lost->mesh().faces.empty() || !loss.wasJoinedWith(rest)) continue;
            const PlacedSolid tool(*loss.before.place, loss.lost);
            Object left = flatMesh(combineShapes(rest, tool, cutPlan(KeptPart::outside)));
            if (!left.faces.empty())
                rest.solid = std::make_shared<const Solid>(std::move(left), *whole.solid);
        }
        return copyWholeObject(rest.solid->mesh());
    }
};

// --- In the place of a tool ----------------------------------------------------------------------

bool looksInwards(const Object& closedMesh) {
    return SolidMesh(closedMesh, MeetingFrame(closedMesh, {}), precisionEpsilons.weldEpsilon,
                     Facing::unknown)
        .isFlipped;
}

// What of an object lies in the place of a tool.
struct PartInTool {
    PartInTool(const Object& whole, const PlacedSolid& tool)
        : object(whole), near(facesNear(tool, whole, whole)), walls(near, tool, Touch::shrinks) {
        // There it may be open to others.
        const Object missing = missingWalls(whole, &tool);
        if (missing.faces.empty()) return;
        for (const Touch touch : bothTouches)
            if (Part part(missing, tool, touch); part.mesh)
                openings.push_back(std::move(*part.mesh));
    }

    struct Part {
        Part(const Object& surface, const PlacedSolid& solid, Touch touch) {
            if (auto part = partOf(surface, KeptPart::inside, solid, touch); part)
                mesh = std::move(*part);
        }
        std::optional<Object> mesh;
    };

    const Object& object;
    Object near;
    Part walls;
    std::vector<Object> openings;
};

// Not where a wall of the other one closes the opening from behind.
bool isOpenTo(const PartInTool& from, const PartInTool& to) {
    const Object &solid = from.object.solid->mesh(), &other = to.object.solid->mesh();
    for (const Object& opening : from.openings) {
        Object walls = copyWholeObject(to.near);
        moveToAxes(walls, to.object, from.object);
        if (looksInwards(solid) == looksInwards(other)) flipObjectFaces(walls, true);
        const auto open = surfaceWithout(opening, walls);
        if (!open || open->faces.empty()) continue;
        for (const Touch touch : bothTouches)
            if (PartInTool::Part(*open, PlacedSolid(to.object), touch).mesh) return true;
    }
    return false;
}

bool hasWallIn(const PartInTool& from, const PartInTool& to) {
    return from.walls.mesh && hasFacesWithin(*from.walls.mesh, PlacedSolid(to.object));
}

// One is open to the other there, and no wall of theirs stands between.
bool areJoined(const PartInTool& a, const PartInTool& b) {
    return (isOpenTo(a, b) || isOpenTo(b, a)) && !hasWallIn(a, b) && !hasWallIn(b, a);
}

} // namespace

Box3 reachOf(const Object& object) {
    if (!object.solid) return boxOf(object, object);
    const Remainder* made = object.solid->recipe<Remainder>();
    return boxOf(object, (made ? made->whole.solid : object.solid)->mesh());
}

bool areJoinedWithin(const Object& tool, const Object& a, const Object& b) {
    const PlacedSolid place(tool);
    return areJoined({a, place}, {b, place});
}

std::vector<size_t> findJoinedWithin(const Object& tool, const Object& object,
                                     const std::vector<const Object*>& others) {
    if (!object.solid) return {};
    const PlacedSolid place(tool);
    std::vector<std::pair<size_t, PartInTool>> candidates;
    for (size_t i = 0; i < others.size(); ++i) {
        const Object& other = *others[i];
        if (other.solid && isRoom(other) == isRoom(object))
            candidates.emplace_back(i, PartInTool(other, place));
    }
    std::vector<size_t> joined;
    if (candidates.empty()) return joined;
    const PartInTool first(object, place);
    std::vector<const PartInTool*> reached{&first};
    for (size_t next = 0; next < reached.size(); ++next) {
        for (const auto& [number, candidate] : candidates) {
            if (std::ranges::count(reached, &candidate) || !areJoined(*reached[next], candidate))
                continue;
            reached.push_back(&candidate);
            joined.push_back(number);
        }
    }
    return joined;
}

std::vector<SharedSolid> solidsBeside(const std::vector<const Object*>& neighbours,
                                      const Object& before, const SharedSolid& after) {
    const PlacedSolid solidBefore(before);
    const SharedSolid lost = lostBetween(solidBefore, after);
    const auto mesh = std::make_shared<const Object>(copyWholeObject(before));
    std::vector<SharedSolid> solids;
    for (const Object* neighbour : neighbours) {
        SharedSolid& solid = solids.emplace_back(neighbour->solid);
        const Remainder* earlier = solid->recipe<Remainder>();
        Remainder remainder{PlacedSolid(*neighbour), {}};
        if (earlier && standsAs(*earlier->whole.place, *neighbour)) remainder = *earlier;
        std::vector<GivenUp>& losses = remainder.losses;
        // Of a corner that is dragged, only where it ends counts.
        if (!losses.empty() && losses.back().after == before.solid &&
            standsAs(*losses.back().before.place, before)) {
            losses.back().after = after;
            losses.back().lost = lostBetween(losses.back().before, after);
        } else {
            // Where many have changed at once, they share a copy of each neighbour.
            auto copy = losses.empty() ? nullptr : losses.back().neighbour;
            if (!copy || !hasSameMesh(*copy, *neighbour))
                copy = std::make_shared<const Object>(copyWholeObject(*neighbour));
            losses.push_back({solidBefore, after, lost, mesh, copy});
        }
        SolidState state = *solid;
        state.isMixed = true;
        solid = std::make_shared<const Solid>(remainder, state, solid->tool, solid->openings);
    }
    return solids;
}

} // namespace korvane
