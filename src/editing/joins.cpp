#include "editing/joins.h"

#include <algorithm>
#include <optional>

#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "modelling/lost_walls.h"
#include "modelling/placed_solids.h"
#include "modelling/purify.h"
#include "platform/parallel.h"

namespace korvane {

namespace {

// How far the partner has gone from where it stood to the object.
Vec3 stepSince(const Join& join, const Object& object, const Object& partner) {
    return (partner.solid->anchorIn(partner) - object.solid->anchorIn(object)) -
           (join.partnerAnchor - join.anchor);
}

Join joinNow(const Object& object, const Object& partner, Join::Role role) {
    return joinOf(*object.solid, object, *partner.solid, partner, role);
}

} // namespace

bool standAs(const Join& join, const Object& object, const Object& partner) {
    if (object.rotation != join.rotation || partner.rotation != join.partnerRotation) return false;
    const Vec3 step = stepSince(join, object, partner);
    return step == Vec3() ||
           lengthVec3(step) <= 4 * std::max(roundingOf(object), roundingOf(partner));
}

bool isThere(const Join& join, const Object& partner) {
    return partner.rotation == join.partnerRotation &&
           lengthVec3(partner.solid->anchorIn(partner) - join.partnerAnchor) <=
               4 * roundingOf(partner);
}

bool holds(const LevelJoin& known) {
    const auto& [object, partner, join] = known;
    return !object->solid->isReshaped && !partner->solid->isReshaped &&
           standAs(join, *object, *partner);
}

std::vector<LevelJoin> allJoins() {
    const auto keyOf = [](const SolidRank& rank) { return std::pair(rank.number, rank.copy); };
    std::vector<std::pair<std::pair<int32_t, int32_t>, SceneObject*>> objects;
    for (const auto& object : theScene.worldObjects)
        if (object->solid && checkNotAnimated(*object))
            objects.emplace_back(keyOf(object->solid->rank), object.get());
    std::ranges::stable_sort(objects, {}, [](const auto& one) { return one.first; });
    std::vector<LevelJoin> joins;
    joins.reserve(4 * objects.size());
    for (const auto& [key, object] : objects)
        for (const Join& join : object->solid->joins) {
            const auto found = std::ranges::lower_bound(objects, keyOf(join.partner), {},
                                                        [](const auto& one) { return one.first; });
            if (found == objects.end() || found->first != keyOf(join.partner)) continue;
            // In files of older programs, copies still name whom their originals are joined with.
            SceneObject* partner = found->second;
            if (joinWith(*partner, *object)) joins.push_back({object, partner, join});
        }
    return joins;
}

bool Opening::isOpen() const { return !wallsOpenedBy({place}, *opened, {}).faces.empty(); }

bool Opening::isClosed() const {
    return !wallsIn({place}, *opened, true).faces.empty() && !isOpen();
}

Opening openingOf(const LevelJoin& known) {
    const auto& [object, partner, join] = known;
    PlacedSolid place(*partner);
    if (object->rotation != join.rotation || standAs(join, *object, *partner))
        return {partner, object, place};
    Object before = copyWholeObject(*place.place);
    before.rotation = join.partnerRotation;
    before.position += object->solid->anchorIn(*object) + (join.partnerAnchor - join.anchor) -
                       partner->solid->anchorIn(before);
    return {partner, object, {before, partner->solid}};
}

void tellOfOpenings(const std::string& happened, const std::vector<Opening>& openings) {
    std::map<int, std::set<int>> openedBy;
    for (const Opening& opening : openings)
        openedBy[numberOf(*opening.maker)].insert(numberOf(*opening.opened));
    for (const auto& [maker, opened] : openedBy) {
        std::string all;
        for (const int number : opened)
            all += (all.empty() ? "" : ", ") + describe(*theScene.worldObjects[number]);
        remark(happened + " where " + describe(*theScene.worldObjects[maker]) + " stood: " + all +
               '.');
    }
}

void setJoin(SceneObject& object, const Object& partner, std::optional<Join::Role> role) {
    giveSolid(object, withJoin(object.solid, object, *partner.solid, partner, role));
}

void keepOpeningsOf(const std::vector<const Object*>& gone, bool theyStay) {
    struct Loss {
        SceneObject* object;
        std::vector<PlacedSolid> doors{}, pillars{}, staying{};
        Object rest{};
    };
    const auto ends =
        [all = std::set<const Object*>(gone.begin(), gone.end())](const LevelJoin& known) {
            return all.contains(known.partner) && !all.contains(known.object);
        };
    const std::vector<LevelJoin> joins = allJoins();
    std::set<SceneObject*> losing;
    for (const LevelJoin& known : joins)
        if (ends(known)) losing.insert(known.object);
    std::vector<Loss> losses;
    for (const LevelJoin& known : joins) { // those of an object follow each other
        const auto& [object, partner, join] = known;
        if (!losing.contains(object)) continue;
        if (losses.empty() || losses.back().object != object) losses.push_back({object});
        Loss& loss = losses.back();
        const bool isEnded = ends(known), isPillar = isEnded && join.role == Join::Role::cut &&
                                                     isRoom(*object) && !isRoom(*partner);
        if (isEnded) setJoin(*object, *partner, std::nullopt);
        if (join.role == Join::Role::tool) continue; // what it stands in opens nothing of it
        (!isEnded   ? loss.staying
         : isPillar ? loss.pillars
                    : loss.doors)
            .push_back(isEnded ? openingOf(known).place : PlacedSolid(*partner));
    }
    parallelFor(losses.size(), [&](size_t i) {
        auto& [object, doors, pillars, staying, rest] = losses[i];
        rest = withoutPartners(pillars, doors, *object, staying, !theyStay);
    });
    for (auto& [object, doors, pillars, staying, rest] : losses) {
        if (rest.faces.size() == object->faces.size())
            giveSolid(*object, rest.solid);
        else
            static_cast<void>(replaceMesh(*object, std::move(rest)));
    }
}

void joinInsteadOf(const std::vector<SceneObject*>& parts, Object& whole) {
    if (!whole.solid) return;
    SolidState state = *whole.solid;
    state.rank.copy = nextSolidNumber(); // it is none of them
    state.anchor = computeBoundingBoxCentre(whole);
    state.joins.clear();
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    const bool isWholeRoom = facesLookInwards(whole);
    for (const LevelJoin& known : allJoins()) {
        const auto& [object, partner, join] = known;
        const bool isPart = contains(parts, object);
        state.isReshaped =
            state.isReshaped || (!holds(known) && (isPart || contains(parts, partner)));
        if (isPart == contains(parts, partner)) continue;
        if (!isPart) setJoin(*object, *partner, std::nullopt);
        // A pillar that becomes a part of a room is none any more, or the room would be cut out.
        if (join.role != Join::Role::joined && isRoom(isPart ? *partner : *object) == isWholeRoom)
            continue;
        // Who keeps the floor that two share goes by their ranks.
        const SolidRank &part = (isPart ? object : partner)->solid->rank,
                        &other = (isPart ? partner : object)->solid->rank;
        if (join.role == Join::Role::joined && (part < other) != (state.rank < other))
            state.isReshaped = true;
        if (isPart) {
            // Another part may still be to be joined with it.
            const auto isToBeJoined = [&itsPartner = *partner,
                                       box = boxInWorld(*partner)](const SceneObject* one) {
                return !joinWith(*one, itsPartner) && boxInWorld(*one).touches(box);
            };
            if (!state.isBevelled && std::ranges::any_of(parts, isToBeJoined))
                state.isReshaped = true;
            whole.solid = withJoin(whole.solid, whole, *partner->solid, *partner, join.role);
            continue;
        }
        setJoin(*object, whole, join.role);
    }
    state.joins = whole.solid->joins;
    whole.solid = withState(whole.solid, state);
}

void joinCopiesInTheirPlace(const std::vector<SceneObject*>& gone) {
    const auto isCopy = [](const auto& one) { return one->solid && one->solid->rank.copy != 0; };
    if (std::ranges::none_of(theScene.worldObjects, isCopy)) return;
    for (const auto& [object, partner, join] : allJoins()) {
        const bool isLeft = contains(gone, partner) || !standAs(join, *object, *partner);
        if (!isLeft || contains(gone, object) || !joinWith(*object, *partner)) continue;
        // The object may have moved since, too, and then meets the copy, or both.
        const auto hasItsPlace = [&, &original = *partner, &object = *object,
                                  &join = join](const auto& one) {
            return one->solid && one->solid->rank.number == original.solid->rank.number &&
                   one->attribute == original.attribute && one.get() != &original &&
                   one.get() != &object && !contains(gone, one.get()) && !joinWith(object, *one) &&
                   (standAs(join, object, *one) ||
                    (isThere(join, *one) && !isThere(join, original) && standsIn(object, *one)));
        };
        const auto found = std::ranges::find_if(theScene.worldObjects, hasItsPlace);
        if (found == theScene.worldObjects.end()) continue;
        SceneObject& copy = **found;
        const Join::Role role = joinWith(*partner, *object)->role;
        const bool mayMeetBoth = !standAs(join, *object, copy) && !contains(gone, partner);
        if (!mayMeetBoth) setJoin(*partner, *object, std::nullopt);
        setJoin(copy, *object, role);
        for (SceneObject* one : {partner, &copy}) { // made anew when they are joined next
            SolidState state = *one->solid;
            state.isReshaped = true;
            giveSolid(*one, withState(one->solid, state));
        }
        if (!mayMeetBoth) setJoin(*object, *partner, std::nullopt);
        setJoin(*object, copy, join.role);
    }
}

void forgetSolid(SceneObject& object) {
    keepOpeningsOf({&object}, true);
    giveSolid(object, nullptr);
}

JoinsAmong::JoinsAmong(const std::vector<SceneObject*>& objects) {
    if (std::ranges::none_of(objects, [](const Object* object) { return bool(object->solid); }))
        return;
    const std::set<const SceneObject*> among(objects.begin(), objects.end());
    for (const auto& [object, partner, join] : allJoins()) {
        if (!among.contains(object)) continue;
        if (among.contains(partner) && object->rotation == join.rotation &&
            partner->rotation == join.partnerRotation) {
            const Vec3 step =
                standAs(join, *object, *partner) ? Vec3() : stepSince(join, *object, *partner);
            among_.push_back({object, partner, join.partner, step});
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
            join.partnerAnchor -= transformDirectionMatrix4(step, change);
        }
        if (state != *object->solid) giveSolid(*object, withState(object->solid, state));
    }
}

void tellWhatStaysOpen(const std::vector<SceneObject*>& gone) {
    if (gone.size() > mostToldOfOpenings) return;
    const auto openingsOf = [](const SceneObject* object) {
        const SharedSolid& openings = object->solid->openings;
        return openings ? positionsOf(openings->mesh()) : std::vector<Vec3>();
    };
    std::vector<Opening> openings;
    std::map<const SceneObject*, std::vector<Vec3>> before;
    for (const LevelJoin& known : allJoins()) {
        if (!contains(gone, known.partner) || contains(gone, known.object)) continue;
        openings.push_back(openingOf(known));
        before[known.object] = openingsOf(known.object);
    }
    keepOpeningsOf({gone.begin(), gone.end()});
    parallelFor(openings.size(), [&](size_t i) { openingsOf(openings[i].opened); }); // made now
    std::erase_if(openings, [&](const Opening& opening) {
        return openingsOf(opening.opened) == before[opening.opened] ||
               (gone.size() > 1 && !opening.isOpen());
    });
    tellOfOpenings("Open", openings);
}

} // namespace korvane
