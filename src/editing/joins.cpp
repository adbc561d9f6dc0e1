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

bool holds(const LevelJoin& known) {
    const auto& [object, partner, join] = known;
    return !object->solid->isReshaped && !partner->solid->isReshaped &&
           standAs(join, *object, *partner);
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

void OpenedBy::add(const SceneObject& maker, const SceneObject& opened) {
    openedBy_[numberOf(maker)].insert(numberOf(opened));
}

void OpenedBy::tell(const std::string& happened) const {
    for (const auto& [maker, opened] : openedBy_) {
        std::string all;
        for (const int number : opened)
            all += (all.empty() ? "" : ", ") + describe(*theScene.worldObjects[number]);
        remark(happened + " where " + describe(*theScene.worldObjects[maker]) + " stood: " + all +
               '.');
    }
}

PlacedSolid placeOfOpening(const Join& join, const Object& object, const Object& partner) {
    PlacedSolid place(partner);
    if (object.rotation != join.rotation || standAs(join, object, partner)) return place;
    Object before = copyWholeObject(*place.place);
    before.rotation = join.partnerRotation;
    before.position += object.solid->anchorIn(object) + (join.partnerAnchor - join.anchor) -
                       partner.solid->anchorIn(before);
    return {before, partner.solid};
}

std::vector<Opened> endJoins(const std::function<bool(const LevelJoin&)>& ends) {
    struct Loss {
        std::vector<const SceneObject*> makers;
        std::vector<PlacedSolid> doors, pillars;
    };
    std::map<SceneObject*, Loss> losses;
    std::map<SceneObject*, std::vector<PlacedSolid>> staying;
    for (const LevelJoin& known : allJoins()) {
        const auto& [object, partner, join] = known;
        const bool isTool = join.role == Join::Role::tool; // what it stands in opens nothing of it
        if (!ends(known)) {
            if (!isTool) staying[object].emplace_back(*partner);
            continue;
        }
        giveSolid(*object,
                  withJoin(object->solid, *object, *partner->solid, *partner, std::nullopt));
        if (isTool) continue;
        Loss& loss = losses[object];
        const bool isPillar = join.role == Join::Role::cut && isRoom(*object) && !isRoom(*partner);
        (isPillar ? loss.pillars : loss.doors).push_back(placeOfOpening(join, *object, *partner));
        if (!isPillar) loss.makers.push_back(partner);
    }
    std::vector<Opened> opened;
    for (const auto& [object, loss] : losses) {
        if (!loss.pillars.empty()) // nobody wants a hole where one stood
            static_cast<void>(
                replaceMesh(*object, withWallsOpenedBy(loss.pillars, *object, staying[object])));
        if (loss.makers.empty()) continue;
        giveSolid(*object, withOpeningsOf(loss.doors, *object, staying[object]));
        opened.push_back({object, loss.makers});
    }
    return opened;
}

std::vector<Opened> keepOpeningsOf(const std::vector<const Object*>& gone) {
    return endJoins([&](const LevelJoin& known) {
        return contains(gone, known.partner) && !contains(gone, known.object);
    });
}

void joinInsteadOf(const std::vector<SceneObject*>& parts, Object& whole) {
    if (!whole.solid) return;
    SolidState state = *whole.solid;
    state.rank.copy = nextSolidNumber(); // it is none of them
    state.anchor = computeBoundingBoxCentre(whole);
    state.joins.clear();
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    for (const LevelJoin& known : allJoins()) {
        const auto& [object, partner, join] = known;
        const bool isPart = contains(parts, object);
        state.isReshaped =
            state.isReshaped || (!holds(known) && (isPart || contains(parts, partner)));
        if (isPart == contains(parts, partner)) continue;
        // Who keeps the floor that two share goes by their ranks.
        const SolidRank &part = (isPart ? object : partner)->solid->rank,
                        &other = (isPart ? partner : object)->solid->rank;
        if (join.role == Join::Role::joined && (part < other) != (state.rank < other))
            state.isReshaped = true;
        if (isPart) {
            // Another part may still be to be joined with it.
            const auto isToBeJoined = [&itsPartner = *partner](const SceneObject* one) {
                return !joinWith(*one, itsPartner) &&
                       boxInWorld(*one).touches(boxInWorld(itsPartner));
            };
            if (!state.isBevelled && std::ranges::any_of(parts, isToBeJoined))
                state.isReshaped = true;
            whole.solid = withJoin(whole.solid, whole, *partner->solid, *partner, join.role);
            continue;
        }
        const SharedSolid rest =
            withJoin(object->solid, *object, *partner->solid, *partner, std::nullopt);
        giveSolid(*object, withJoin(rest, *object, *whole.solid, whole, join.role));
    }
    state.joins = whole.solid->joins;
    whole.solid = withState(whole.solid, state);
}

void joinCopiesInTheirPlace() {
    for (const auto& [object, partner, join] : allJoins()) {
        if (standAs(join, *object, *partner) || !joinWith(*object, *partner)) continue;
        const auto hasItsPlace = [&, &gone = *partner, &object = *object,
                                  &join = join](const auto& one) {
            return one->solid && one->solid->rank.number == gone.solid->rank.number &&
                   one->attribute == gone.attribute && one.get() != &gone && one.get() != &object &&
                   !joinWith(object, *one) && standAs(join, object, *one);
        };
        const auto found = std::ranges::find_if(theScene.worldObjects, hasItsPlace);
        if (found == theScene.worldObjects.end()) continue;
        SceneObject& copy = **found;
        const Join::Role role = joinWith(*partner, *object)->role;
        giveSolid(*partner,
                  withJoin(partner->solid, *partner, *object->solid, *object, std::nullopt));
        SolidState state = *partner->solid;
        state.isReshaped = true; // what it lacks closes when it is joined next
        giveSolid(*partner, withState(partner->solid, state));
        giveSolid(copy, withJoin(copy.solid, copy, *object->solid, *object, role));
        const SharedSolid rest =
            withJoin(object->solid, *object, *partner->solid, *partner, std::nullopt);
        giveSolid(*object, withJoin(rest, *object, *copy.solid, copy, join.role));
    }
}

void forgetSolid(SceneObject& object) {
    keepOpeningsOf({&object});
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
