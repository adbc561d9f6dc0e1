#include "editing/joins.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/object_geometry.h"
#include "core/solid.h"
#include "editor/editor_state.h"
#include "modelling/booleans.h"
#include "modelling/lost_walls.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

using Role = Join::Role;
using Objects = std::vector<SceneObject*>;

bool contains(const Objects& objects, const SceneObject* one) {
    return std::ranges::count(objects, one) > 0;
}

bool standAs(const Join& join, const Object& object, const Object& partner) {
    if (object.rotation != join.rotation || partner.rotation != join.partnerRotation) return false;
    const Vec3 apart = partner.solid->centreIn(partner) - object.solid->centreIn(object),
               apartThen = join.partnerCentre - join.centre;
    return apart == apartThen ||
           lengthVec3(apart - apartThen) <= 4 * std::max(roundingOf(object), roundingOf(partner));
}

bool holds(const Join& join, const Object& object, const Object& partner) {
    return !object.solid->isReshaped && !partner.solid->isReshaped &&
           (join.role == Role::joined) == (isRoom(object) == isRoom(partner)) &&
           standAs(join, object, partner);
}

// Whom the joins mean. A copy stands in for the object that it was copied from, where it stands as
// that did.
class Partners {
public:
    explicit Partners(const std::vector<const Object*>& gone = {}) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && !object->solid->keepsHoles && checkNotAnimated(*object) &&
                !std::ranges::count(gone, object.get()))
                objects_.emplace_back(object->solid->rank.number, object.get());
        std::ranges::stable_sort(objects_, {}, &Entry::first);
    }

    SceneObject* of(const Object& object, const Join& join) const { // null when it is gone
        SceneObject *named = nullptr, *copy = nullptr;
        for (const auto& [number, other] :
             std::ranges::equal_range(objects_, join.partner.number, {}, &Entry::first)) {
            if (other == &object) continue;
            const bool isNamed = other->solid->rank == join.partner;
            if (isNamed) named = other;
            if (!standAs(join, object, *other)) continue;
            if (isNamed) return other;
            copy = other;
        }
        return copy ? copy : named;
    }

    // use(object, join, partner) for all joins of partners that are there.
    template <class Use>
    void forEachJoin(const Use& use) const {
        for (const auto& [number, object] : objects_)
            for (const Join& join : object->solid->joins)
                if (SceneObject* partner = of(*object, join)) use(*object, join, *partner);
    }

private:
    using Entry = std::pair<int32_t, SceneObject*>;
    std::vector<Entry> objects_;
};

// Two that are joined, or an object and a tool that was cut out of it.
struct Pair {
    Pair(SceneObject& one, Role role, SceneObject& other) : isCut(role != Role::joined) {
        object = role == Role::tool ? &other : &one;
        partner = role == Role::tool ? &one : &other;
    }
    bool has(const SceneObject* one) const { return object == one || partner == one; }

    bool isCut;
    SceneObject *object, *partner;
};

// Each of them once, in an order that is the same each time.
std::vector<Pair> findPairs(const Partners& partners) {
    std::vector<Pair> pairs;
    std::set<std::set<SceneObject*>> known;
    partners.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
        if (known.insert({&object, &partner}).second)
            pairs.emplace_back(object, join.role, partner);
    });
    return pairs;
}

bool standsIn(const SceneObject& tool, const SceneObject& object) {
    const PlacedSolid itself(tool), place(object);
    return boxOf(tool, itself.solid->mesh()).touches(boxOf(object, place.solid->mesh())) &&
           haveSpaceInCommon(itself, place);
}

// One by way of the other.
void addJoinedAround(const SceneObject& tool, const std::vector<Pair>& pairs, Objects& objects) {
    for (size_t next = 0; next < objects.size(); ++next)
        for (const Pair& pair : pairs) {
            if (pair.isCut || !pair.has(objects[next])) continue;
            SceneObject* other = pair.object == objects[next] ? pair.partner : pair.object;
            if (!contains(objects, other) && standsIn(tool, *other)) objects.push_back(other);
        }
}

// What has changed since it was combined with others, and whoever is one of these.
class Changes {
public:
    explicit Changes(const Partners& partners) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && object->solid->isReshaped && !object->solid->keepsHoles)
                add(*object);
        partners.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
            if (holds(join, object, partner)) return;
            if (isLoneCopy(partners, object, partner)) {
                add(object);
                lost.emplace_back(&object, join.partner);
                closed_[&partner].insert(&object);
                return;
            }
            add(object), add(partner);
            const bool isMoved = hasMoved(object, join.centre, join.rotation),
                       isPartnerMoved = hasMoved(partner, join.partnerCentre, join.partnerRotation);
            if (isMoved != isPartnerMoved)
                closed_[isMoved ? &object : &partner].insert(isMoved ? &partner : &object);
        });
    }

    static bool hasMoved(const Object& object, Vec3 centre, Vec3 rotation) {
        const Vec3 step = object.solid->centreIn(object) - centre;
        return object.rotation != rotation ||
               (step != Vec3() && lengthVec3(step) > 4 * roundingOf(object));
    }

    // Its partner knows only the original.
    static bool isLoneCopy(const Partners& partners, const SceneObject& object,
                           const SceneObject& partner) {
        return object.solid->rank.copy != 0 &&
               std::ranges::none_of(partner.solid->joins, [&](const Join& join) {
                   return partners.of(partner, join) == &object;
               });
    }

    void add(SceneObject& object) {
        if (!contains(objects, &object)) objects.push_back(&object);
    }

    // The user may have wanted to use one box for several windows.
    void tell() const {
        for (const auto& maker : theScene.worldObjects) {
            const auto found = closed_.find(maker.get());
            if (found == closed_.end()) continue;
            const auto& others = found->second;
            std::string names;
            for (const auto& object : theScene.worldObjects)
                if (others.contains(object.get()))
                    names += (names.empty() ? "\"" : ", \"") + object->name + '"';
            remark("Closed where \"" + maker->name + "\" stood: " + names + '.');
        }
    }

    Objects objects;
    std::vector<std::pair<SceneObject*, SolidRank>> lost; // joins of copies

private:
    std::map<SceneObject*, std::set<SceneObject*>> closed_;
};

// From here on, copies that stand as their originals did are joined with each other.
void nameCopies(const Partners& partners) {
    std::vector<std::pair<SceneObject*, SolidState>> changed;
    partners.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
        if (partner.solid->rank == join.partner) return;
        if (changed.empty() || changed.back().first != &object)
            changed.emplace_back(&object, *object.solid);
        for (Join& its : changed.back().second.joins)
            if (its == join)
                its = {partner.solid->rank,
                       join.role,
                       object.solid->centreIn(object),
                       object.rotation,
                       partner.solid->centreIn(partner),
                       partner.rotation};
    });
    for (const auto& [object, state] : changed) giveSolid(*object, withState(object->solid, state));
}

Result<void> makeWhole(SceneObject& object) {
    Object whole = withLostWalls(object);
    SolidState state = *whole.solid;
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    return replaceMesh(object, std::move(whole));
}

Result<void> store(SceneObject& object, std::optional<Object>& piece, Objects& usedUp) {
    if (!piece) {
        usedUp.push_back(&object);
        return {};
    }
    piece->cutsAsSolid = object.cutsAsSolid;
    return replaceMesh(object, std::move(*piece));
}

Result<void> joinAgain(const Pair& pair, Objects& usedUp) {
    SceneObject &object = *pair.object, &partner = *pair.partner;
    auto pieces = csgBooleanObjects(object, partner, BooleanOperation::add);
    if (!pieces) {
        remark("These two no longer fit together: " + describe(object) + " and " +
               describe(partner) + '.');
        return {};
    }
    const size_t before = usedUp.size();
    if (auto stored = store(object, pieces->a, usedUp); !stored) return stored;
    if (auto stored = store(partner, pieces->b, usedUp); !stored) return stored;
    if (usedUp.size() > before) keepOpeningsOf({usedUp.back()});
    return {};
}

Result<void> cutAgain(SceneObject& tool, const Objects& objects, Objects& usedUp) {
    auto pieces = csgBooleanObjects(*objects[0], tool, BooleanOperation::subtract,
                                    {objects.begin() + 1, objects.end()});
    if (!pieces) return pieces.refusal();
    if (auto stored = store(*objects[0], pieces->a, usedUp); !stored) return stored;
    if (auto stored = store(tool, pieces->b, usedUp); !stored) return stored;
    for (auto& [number, piece, isCut] : pieces->others)
        if (auto stored = store(*objects[number + 1], piece, usedUp); !stored) return stored;
    return {};
}

} // namespace

Result<RemadeJoins> remakeJoins(const NewCut& cut) {
    RemadeJoins remade;
    const Partners partners;
    nameCopies(partners);
    Changes changes(partners);
    if (cut.tool) changes.add(*cut.tool);
    const Objects& changed = changes.objects;
    if (changed.empty()) return remade;
    remade.isAnyRemade = true;
    for (const auto& [copy, rank] : changes.lost) {
        SolidState state = *copy->solid;
        std::erase_if(state.joins, [&](const Join& join) { return join.partner == rank; });
        giveSolid(*copy, withState(copy->solid, state));
    }
    std::vector<Pair> pairs = findPairs(partners);
    for (SceneObject* object : changed)
        if (auto whole = makeWhole(*object); !whole) return whole.refusal();

    Objects& usedUp = remade.usedUp;
    const auto isLeft = [&](const SceneObject* object) { return !contains(usedUp, object); };
    Objects tools;
    for (const Pair& pair : pairs) {
        if (!contains(changed, pair.object) && !contains(changed, pair.partner)) continue;
        if (pair.isCut)
            tools.push_back(pair.partner);
        else if (isLeft(pair.object) && isLeft(pair.partner))
            if (auto joined = joinAgain(pair, usedUp); !joined) return joined.refusal();
    }
    if (cut.tool) tools.push_back(cut.tool);
    pairs = findPairs(partners); // without those that are apart now
    for (size_t i = 0; i < tools.size(); ++i) {
        SceneObject* tool = tools[i];
        if (!isLeft(tool) || std::ranges::find(tools, tool) != tools.begin() + ptrdiff_t(i))
            continue;
        Objects objects;
        for (const Pair& pair : pairs)
            if (pair.isCut && pair.partner == tool && isLeft(pair.object) &&
                standsIn(*tool, *pair.object))
                objects.push_back(pair.object);
        if (tool == cut.tool && !contains(objects, cut.object) &&
            hasFacesWithin(surfaceOf(PlacedSolid(*tool)), PlacedSolid(*cut.object))) {
            objects.push_back(cut.object);
            remade.isCut = true;
        }
        addJoinedAround(*tool, pairs, objects);
        std::erase_if(objects, [&](SceneObject* object) { return !isLeft(object); });
        if (objects.empty()) continue;
        if (auto done = cutAgain(*tool, objects, usedUp); !done) return done.refusal();
    }
    changes.tell();
    return remade;
}

Result<void> cutToolsOutOf(SceneObject& object, SceneObject& partner) {
    std::vector<NewCut> cuts;
    const Partners partners;
    for (const auto& [from, to] : {std::pair(&object, &partner), {&partner, &object}})
        for (const Join& join : from->solid->joins) {
            SceneObject* tool = join.role == Role::cut ? partners.of(*from, join) : nullptr;
            const auto isOfTool = [&](const Join& its) { return its.partner == tool->solid->rank; };
            if (tool && std::ranges::none_of(to->solid->joins, isOfTool) && standsIn(*tool, *to))
                cuts.push_back({to, tool});
        }
    for (const NewCut& cut : cuts)
        if (auto done = remakeJoins(cut); !done) return done.refusal();
    return {};
}

Objects joinedAround(SceneObject& object, const SceneObject& tool) {
    Objects objects{&object};
    addJoinedAround(tool, findPairs(Partners()), objects);
    return {objects.begin() + 1, objects.end()};
}

void settleOpenings(SceneObject& object) {
    if (!object.solid || !object.solid->keepsHoles) return;
    SolidState state = *object.solid;
    state.keepsHoles = false;
    giveSolid(object, withState(withOpenings(object.solid, object, missingWalls(object)), state));
}

void keepOpeningsOf(const std::vector<const Object*>& gone, const Object* successor) {
    const Partners all, left(gone);
    std::map<SceneObject*, std::vector<const Object*>> openedBy;
    all.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
        if (std::ranges::count(gone, &partner) && !std::ranges::count(gone, &object) &&
            join.role != Role::tool && !left.of(object, join))
            openedBy[&object].push_back(&partner);
    });
    for (const auto& [object, makers] : openedBy) {
        std::vector<const Object*> staying;
        for (const Join& join : object->solid->joins)
            if (const SceneObject* partner = left.of(*object, join)) staying.push_back(partner);
        if (successor && successor->solid) staying.push_back(successor);
        giveSolid(*object, withOpeningsOf(makers, *object, staying));
    }
}

} // namespace korvane
