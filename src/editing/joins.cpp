#include "editing/joins.h"

#include <algorithm>
#include <optional>

#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "modelling/lost_walls.h"
#include "modelling/placed_solids.h"
#include "modelling/purify.h"

namespace korvane {

Vec3 stepSince(const Join& join, const Object& object, const Object& partner) {
    return (partner.solid->anchorIn(partner) - object.solid->anchorIn(object)) -
           (join.partnerAnchor - join.anchor);
}

bool standAs(const Join& join, const Object& object, const Object& partner) {
    if (object.rotation != join.rotation || partner.rotation != join.partnerRotation) return false;
    const Vec3 step = stepSince(join, object, partner);
    return step == Vec3() ||
           lengthVec3(step) <= 4 * std::max(roundingOf(object), roundingOf(partner));
}

Box boxInWorld(const Object& object) {
    const Object& mesh = object.solid ? object.solid->mesh() : object;
    const Matrix4 placement = composePlacement(object).positions;
    std::optional<Box> box;
    for (const Vertex& corner : mesh.vertices) {
        const Vec3 place = transformPointMatrix4(corner.localPosition, placement);
        if (!box) box = {place, place};
        box->include(place);
    }
    return box.value_or(Box());
}

Join joinNow(const Object& object, const Object& partner, Join::Role role) {
    return joinOf(*object.solid, object, *partner.solid, partner, role);
}

Partners::Partners(const std::vector<const Object*>& gone) {
    for (const auto& object : theScene.worldObjects)
        if (object->solid && !object->solid->staysOpen && checkNotAnimated(*object) &&
            !contains(gone, object.get()))
            objects_.emplace_back(object->solid->rank.number, object.get());
    std::ranges::stable_sort(objects_, {}, &Entry::first);
}

std::span<const Partners::Entry> Partners::alikeTo(int32_t number) const {
    return {std::ranges::lower_bound(objects_, number, {}, &Entry::first),
            std::ranges::upper_bound(objects_, number, {}, &Entry::first)};
}

SceneObject* Partners::of(const Object& object, const Join& join) const {
    const std::span alike = alikeTo(join.partner.number);
    if (alike.size() == 1 && alike[0].second->solid->rank == join.partner)
        return alike[0].second == &object ? nullptr : alike[0].second;
    SceneObject *named = nullptr, *copy = nullptr;
    for (const auto& [number, other] : alike) {
        if (other == &object) continue;
        const bool isNamed = other->solid->rank == join.partner;
        if (isNamed) named = other;
        if (!standAs(join, object, *other)) continue;
        if (isNamed) return other;
        copy = other;
    }
    if (copy || !named) return copy;
    // When the partner had moved before both were copied, the copies stand as the originals do.
    for (const auto& [number, original] : alikeTo(object.solid->rank.number)) {
        const Solid& solid = *original->solid;
        if (solid.rank.copy >= object.solid->rank.copy || !contains(solid.joins, join)) continue;
        const Join now = joinNow(*original, *named, join.role);
        if (standAs(now, object, *named)) continue;
        for (const auto& [itsNumber, other] : alike)
            if (other != &object && standAs(now, object, *other)) return other;
        break; // the others are copies, too
    }
    return named;
}

std::vector<Link> Partners::links() const {
    std::vector<Link> links;
    for (const auto& [number, object] : objects_)
        for (const Join& join : object->solid->joins)
            if (SceneObject* partner = of(*object, join)) links.push_back({object, partner, &join});
    return links;
}

void OpenedBy::add(const SceneObject& maker, const SceneObject& opened) {
    openedBy_[numberOf(maker)].insert(numberOf(opened));
}

void OpenedBy::tell(const std::string& happened) const {
    const auto nameOf = [](int number) { return '"' + theScene.worldObjects[number]->name + '"'; };
    for (const auto& [maker, opened] : openedBy_) {
        std::string names;
        for (const int number : opened) names += (names.empty() ? "" : ", ") + nameOf(number);
        remark(happened + " where " + nameOf(maker) + " stood: " + names + '.');
    }
}

namespace {

// Whether an object is joined with that one, or was with the original of that.
bool knows(const Object& object, const Object& partner) {
    return std::ranges::any_of(object.solid->joins, [&](const Join& join) {
        return join.partner.number == partner.solid->rank.number && standAs(join, object, partner);
    });
}

} // namespace

bool nameCopies(const std::vector<Link>& links) {
    std::map<SceneObject*, SolidState> changed;
    for (const auto& [object, partner, join] : links) {
        if (partner->solid->rank == join->partner) continue;
        SolidState& state = changed.try_emplace(object, *object->solid).first->second;
        Join& its = *std::ranges::find(state.joins, *join);
        its.partner = partner->solid->rank;
        if (!standAs(*join, *object, *partner)) continue; // they are joined anew
        its = joinNow(*object, *partner, join->role);
        // A copy may have closed what its original had opened.
        if (!knows(*partner, *object)) state.isReshaped = true;
    }
    for (const auto& [object, state] : changed) giveSolid(*object, withState(object->solid, state));
    return !changed.empty();
}

namespace {

// Where the partner stands, and where it stood when it opened the object, if it has moved since.
// The opening is still there then. It may also have gone along with a wall that was moved: then the
// middle has gone half as far.
std::vector<PlacedSolid> placesOf(const Join& join, const Object& object, const Object& partner) {
    std::vector<PlacedSolid> places{PlacedSolid(partner)};
    if (object.rotation != join.rotation) return places;
    const auto addPlace = [&](const Solid& solid, const Solid& partnersSolid) {
        Object before = copyWholeObject(*places[0].place);
        before.rotation = join.partnerRotation;
        before.position += solid.anchorIn(object) + (join.partnerAnchor - join.anchor) -
                           partnersSolid.anchorIn(before);
        places.emplace_back(before, partner.solid);
    };
    if (!standAs(join, object, partner)) addPlace(*object.solid, *partner.solid);
    if (object.solid->isReshaped || partner.solid->isReshaped)
        addPlace(*anchoredInMiddle(object.solid), *anchoredInMiddle(partner.solid));
    return places;
}

} // namespace

std::vector<Opened> keepOpeningsOf(const std::vector<const Object*>& gone,
                                   const Object* successor) {
    const Partners all, left(gone);
    // Only as long as the originals are there, they show which copies belong together.
    std::vector<Link> moved = all.links();
    std::erase_if(
        moved, [](const Link& link) { return standAs(*link.join, *link.object, *link.partner); });
    nameCopies(moved);
    nameCopies(left.links()); // which take their places
    struct Loss {
        std::vector<const SceneObject*> makers;
        std::vector<PlacedSolid> places; // of these
        std::vector<Join> joins;
    };
    std::map<SceneObject*, Loss> losses;
    for (const auto& [object, partner, join] : all.links()) {
        if (!contains(gone, partner) || contains(gone, object) || left.of(*object, *join)) continue;
        if (successor && successor->solid && successor->solid->rank == join->partner) continue;
        Loss& loss = losses[object];
        loss.joins.push_back(*join);
        if (join->role == Join::Role::tool) continue;
        loss.makers.push_back(partner);
        std::ranges::copy(placesOf(*join, *object, *partner), std::back_inserter(loss.places));
    }
    std::vector<Opened> opened;
    for (const auto& [object, loss] : losses) {
        SolidState state = *object->solid;
        std::erase_if(state.joins,
                      [&joins = loss.joins](const Join& join) { return contains(joins, join); });
        giveSolid(*object, withState(object->solid, state));
        if (loss.makers.empty()) continue;
        std::vector<const Object*> staying;
        for (const Join& join : state.joins) // what a tool stands in opens nothing of it
            if (const SceneObject* partner = left.of(*object, join);
                partner && join.role != Join::Role::tool)
                staying.push_back(partner);
        if (successor && successor->solid) staying.push_back(successor);
        giveSolid(*object, withOpeningsOf(loss.places, *object, staying));
        opened.push_back({object, loss.makers});
    }
    return opened;
}

void forgetSolid(SceneObject& object) {
    keepOpeningsOf({&object});
    giveSolid(object, nullptr);
}

void joinInsteadOf(const std::vector<SceneObject*>& parts, Object& whole) {
    if (!whole.solid) return;
    SolidState state = *whole.solid;
    state.joins.clear(); // and noted anew
    state.anchor = computeBoundingBoxCentre(whole);
    whole.solid = withState(whole.solid, state);
    // Its axes are new, and its joins hold all the same.
    state.isReshaped = std::ranges::any_of(
        parts, [](const Object* part) { return part->solid && part->solid->isReshaped; });
    std::map<SceneObject*, SolidState> others;
    const auto replace = [](std::vector<Join>& joins, const Join& join) {
        std::erase_if(joins, [&](const Join& its) { return its.partner == join.partner; });
        joins.push_back(join);
    };
    const Partners partners;
    std::vector<Link> links = partners.links();
    // A room and a pillar are a room together, and joined as that.
    std::stable_partition(links.begin(), links.end(), [&](const Link& link) {
        return !isRoom(contains(parts, link.object) ? *link.object : *link.partner);
    });
    std::map<const SceneObject*, std::set<const SceneObject*>> joinedParts; // with each other one
    for (const auto& [object, partner, join] : links) {
        const bool isPart = contains(parts, object);
        if (isPart == contains(parts, partner)) {
            if (isPart && !standAs(*join, *object, *partner)) state.isReshaped = true;
            continue;
        }
        const SceneObject &part = isPart ? *object : *partner, &other = isPart ? *partner : *object;
        joinedParts[&other].insert(&part);
        const SolidRank& rank = other.solid->rank; // tells who keeps the floor that they share
        const bool keepsFloors =
            join->role != Join::Role::joined || (part.solid->rank < rank) == (state.rank < rank);
        state.isReshaped = state.isReshaped || !keepsFloors || !standAs(*join, *object, *partner);
        if (isPart) {
            replace(state.joins, joinNow(whole, *partner, join->role));
            continue;
        }
        std::vector<Join>& joins = others.try_emplace(object, *object->solid).first->second.joins;
        std::erase(joins, *join);
        replace(joins, joinNow(*object, whole, join->role));
    }
    for (const auto& [object, its] : others) giveSolid(*object, withState(object->solid, its));
    // A room that stands in the other one, too, is still to be joined with it.
    std::vector<std::pair<const SceneObject*, Box>> rooms;
    for (const SceneObject* part : parts)
        if (isRoom(*part)) rooms.emplace_back(part, boxInWorld(*part));
    for (const auto& [other, joined] : joinedParts) {
        const Box place = boxInWorld(*other);
        for (const auto& [room, box] : rooms)
            state.isReshaped = state.isReshaped || (!joined.contains(room) && box.touches(place));
    }
    whole.solid = withState(whole.solid, state);
}

JoinsAmong::JoinsAmong(const std::vector<SceneObject*>& objects) {
    if (std::ranges::none_of(objects, [](const Object* object) { return bool(object->solid); }))
        return;
    const std::set<const SceneObject*> among(objects.begin(), objects.end());
    const Partners partners;
    for (const auto& [object, partner, join] : partners.links()) {
        if (!among.contains(object)) continue;
        if (among.contains(partner) && object->rotation == join->rotation &&
            partner->rotation == join->partnerRotation) {
            const Vec3 step =
                standAs(*join, *object, *partner) ? Vec3() : stepSince(*join, *object, *partner);
            among_.push_back({object, partner, join->partner, step});
        }
        if (!among.contains(partner) || object->solid->isReshaped) joinedWithOthers_.insert(object);
    }
}

void JoinsAmong::renew(const Matrix4& change) const {
    for (const auto& [object, partner, rank, step] : among_) {
        SolidState state = *object->solid;
        state.isReshaped = state.isReshaped && joinedWithOthers_.contains(object);
        for (Join& join : state.joins) {
            if (join.partner != rank) continue;
            join = joinNow(*object, *partner, join.role);
            join.partner = rank; // that of the original, where a copy stands in for it
            join.partnerAnchor -= transformDirectionMatrix4(step, change);
        }
        if (state != *object->solid) giveSolid(*object, withState(object->solid, state));
    }
}

void tellWhatStaysOpen(const std::vector<SceneObject*>& gone) {
    constexpr size_t mostTold = 20; // a line for each; more take time, and nobody reads them
    if (gone.size() > mostTold) return;
    std::map<const SceneObject*, SharedSolid> before;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) before[object.get()] = object->solid->openings;
    const auto cornersOf = [](const SharedSolid& openings) {
        return openings ? positionsOf(openings->mesh()) : std::vector<Vec3>();
    };
    OpenedBy open;
    for (const auto& [object, makers] : keepOpeningsOf({gone.begin(), gone.end()}))
        if (cornersOf(object->solid->openings) != cornersOf(before[object]))
            for (const SceneObject* maker : makers) open.add(*maker, *object);
    open.tell("Open");
}

} // namespace korvane
