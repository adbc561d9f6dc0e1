#include "editing/joins.h"

#include <algorithm>
#include <cmath>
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

template <class List, class Item>
bool contains(const List& list, const Item& item) {
    return std::ranges::find(list, item) != list.end();
}

// --- Which joins there are -----------------------------------------------------------------------

// How far the partner has gone from where it stood to the object.
Vec3 stepSince(const Join& join, const Object& object, const Object& partner) {
    return (partner.solid->centreIn(partner) - object.solid->centreIn(object)) -
           (join.partnerCentre - join.centre);
}

bool standAs(const Join& join, const Object& object, const Object& partner) {
    if (object.rotation != join.rotation || partner.rotation != join.partnerRotation) return false;
    const Vec3 step = stepSince(join, object, partner);
    return step == Vec3() ||
           lengthVec3(step) <= 4 * std::max(roundingOf(object), roundingOf(partner));
}

// Whom the joins mean. A copy stands in for the object that it was copied from, where it stands as
// that did.
class Partners {
public:
    explicit Partners(const std::vector<const Object*>& gone = {}) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && !object->solid->keepsHoles && checkNotAnimated(*object) &&
                !contains(gone, object.get()))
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

    // Each pair once, in an order that is the same each time.
    std::vector<Combined> pairs() const {
        std::vector<Combined> pairs;
        std::set<std::set<SceneObject*>> known;
        forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
            if (!known.insert({&object, &partner}).second) return;
            const bool isTool = join.role == Role::tool;
            pairs.push_back({isTool ? &partner : &object, isTool ? &object : &partner,
                             join.role != Role::joined});
        });
        return pairs;
    }

private:
    using Entry = std::pair<int32_t, SceneObject*>;
    std::vector<Entry> objects_;
};

bool standsIn(const SceneObject& tool, const SceneObject& object) {
    const PlacedSolid itself(tool), place(object);
    return boxOf(tool, itself.solid->mesh()).touches(boxOf(object, place.solid->mesh())) &&
           haveSpaceInCommon(itself, place);
}

// The objects, and all that are joined to them where the tool stands, one by way of the other. Not
// a niche in the tool.
Objects withJoinedAround(SceneObject& tool, Objects objects, const std::vector<Combined>& pairs) {
    for (size_t next = 0; next < objects.size(); ++next)
        for (const Combined& pair : pairs) {
            if (pair.isCut || !pair.has(objects[next])) continue;
            SceneObject* other = pair.object == objects[next] ? pair.partner : pair.object;
            if (!contains(objects, other) && !contains(pairs, Combined{&tool, other, true}) &&
                standsIn(tool, *other))
                objects.push_back(other);
        }
    return objects;
}

// Makers of openings, and the objects that they have opened.
class Openings {
public:
    void add(const SceneObject& maker, const SceneObject& opened) {
        openedBy_[numberOf(maker)].insert(numberOf(opened));
    }

    void tell(const std::string& happened) const {
        const auto nameOf = [](int number) {
            return '"' + theScene.worldObjects[number]->name + '"';
        };
        for (const auto& [maker, opened] : openedBy_) {
            std::string names;
            for (const int number : opened) names += (names.empty() ? "" : ", ") + nameOf(number);
            remark(happened + " where " + nameOf(maker) + " stood: " + names + '.');
        }
    }

private:
    std::map<int, std::set<int>> openedBy_;
};

// --- Which of them hold no longer ----------------------------------------------------------------

// Then what the smaller one has opened closes for good, and somebody may have wanted to use one box
// for several windows.
bool hasLeftItsPlace(const Join& join, const SceneObject& object, const SceneObject& partner) {
    const SceneObject& smaller = object.solid->rank < partner.solid->rank ? object : partner;
    const Box3 box = boxOf(smaller, smaller.solid->mesh());
    const Vec3 step = stepSince(join, object, partner);
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(step[axis]) >= box.high[axis] - box.low[axis]) return true;
    return false;
}

class Changes {
public:
    explicit Changes(const Partners& partners) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && object->solid->isReshaped && !object->solid->keepsHoles)
                add(*object);
        partners.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
            if (!object.solid->isReshaped && !partner.solid->isReshaped &&
                standAs(join, object, partner))
                return;
            add(object);
            if (knowsOnlyTheOriginal(partners, partner, object))
                loneCopies_.emplace_back(&object, join.partner);
            else
                add(partner);
            if (hasLeftItsPlace(join, object, partner)) {
                const bool isMaker = object.solid->rank < partner.solid->rank;
                closed.add(isMaker ? object : partner, isMaker ? partner : object);
            }
        });
    }

    void add(SceneObject& object) {
        if (!contains(objects, &object)) objects.push_back(&object);
    }

    // Of a copy that is elsewhere, the joins with what it was not copied along with.
    void forgetJoinsOfLoneCopies() const {
        for (const auto& [copy, partner] : loneCopies_) {
            SolidState state = *copy->solid;
            std::erase_if(state.joins, [&](const Join& join) { return join.partner == partner; });
            giveSolid(*copy, withState(copy->solid, state));
        }
    }

    Objects objects; // to become whole
    Openings closed;

private:
    static bool knowsOnlyTheOriginal(const Partners& partners, const SceneObject& one,
                                     const SceneObject& copy) {
        return copy.solid->rank.copy != 0 &&
               std::ranges::none_of(one.solid->joins, [&](const Join& join) {
                   return partners.of(one, join) == &copy;
               });
    }

    std::vector<std::pair<SceneObject*, SolidRank>> loneCopies_;
};

// --- To make them anew ---------------------------------------------------------------------------

// From here on, copies that stand as their originals did are joined with each other.
void nameCopies(const Partners& partners) {
    std::map<SceneObject*, SolidState> changed;
    partners.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
        if (partner.solid->rank == join.partner) return;
        SolidState& state = changed.try_emplace(&object, *object.solid).first->second;
        *std::ranges::find(state.joins, join) = {partner.solid->rank,
                                                 join.role,
                                                 object.solid->centreIn(object),
                                                 object.rotation,
                                                 partner.solid->centreIn(partner),
                                                 partner.rotation};
    });
    for (const auto& [object, state] : changed) giveSolid(*object, withState(object->solid, state));
}

// Of old files, nobody knows what has opened an object: all of it stays open.
void settleOpenings(SceneObject& object) {
    if (!object.solid || !object.solid->keepsHoles) return;
    SolidState state = *object.solid;
    state.keepsHoles = false;
    giveSolid(object, withState(withOpenings(object.solid, object, missingWalls(object)), state));
}

Result<void> makeWhole(SceneObject& object) {
    Object whole = withLostWalls(object);
    SolidState state = *whole.solid;
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    return replaceMesh(object, std::move(whole));
}

// The user may have chosen another kind for one of them since.
bool fitByKind(const Combined& pair) {
    return pair.isCut == (isRoom(*pair.object) != isRoom(*pair.partner));
}

void forget(const Combined& pair) {
    for (const auto& [one, other] :
         {std::pair(pair.object, pair.partner), {pair.partner, pair.object}})
        if (one->solid && other->solid)
            giveSolid(*one, withJoin(one->solid, *one, *other->solid, *other, std::nullopt));
}

class Combining {
public:
    // These two give whether the objects meet.
    Result<bool> join(const Combined& pair) {
        SceneObject &object = *pair.object, &partner = *pair.partner;
        auto pieces = csgBooleanObjects(object, partner, BooleanOperation::add);
        if (!pieces) return pieces.refusal();
        if (auto stored = store(object, pieces->a); !stored) return stored.refusal();
        if (auto stored = store(partner, pieces->b); !stored) return stored.refusal();
        keepOpeningsOfUsedUp(object, partner);
        keepOpeningsOfUsedUp(partner, object);
        return pieces->isACut || pieces->isBCut;
    }

    Result<bool> cutOut(SceneObject& tool, const Objects& objects) {
        SceneObject& object = *objects[0];
        constexpr auto subtract = BooleanOperation::subtract;
        const bool isToolFirst = booleanRolesOf(object, tool, subtract) == BooleanRoles::aCutsB;
        auto pieces = csgBooleanObjects(isToolFirst ? tool : object, isToolFirst ? object : tool,
                                        subtract, {objects.begin() + 1, objects.end()});
        if (!pieces) return pieces.refusal();
        auto &rest = isToolFirst ? pieces->a : pieces->b,
             &left = isToolFirst ? pieces->b : pieces->a;
        const bool isToolCut = isToolFirst ? pieces->isACut : pieces->isBCut,
                   isObjectCut = isToolFirst ? pieces->isBCut : pieces->isACut;
        // A solid beside the one that it should be taken from would only vanish, and so would one
        // that has given away before what should line the hole.
        const bool meet = (rest || (isObjectCut && !tool.solid)) && (left || isToolCut);
        if (auto stored = store(object, left); !stored) return stored.refusal();
        if (auto stored = store(tool, rest); !stored) return stored.refusal();
        for (auto& [number, piece, isCut] : pieces->others)
            if (auto stored = store(*objects[number + 1], piece); !stored) return stored.refusal();
        keepOpeningsOfUsedUp(tool, object);
        return meet;
    }

    bool isLeft(const SceneObject* object) const { return !contains(usedUp, object); }

    Objects usedUp;

private:
    Result<void> store(SceneObject& object, std::optional<Object>& piece) {
        if (piece) return replaceMesh(object, std::move(*piece));
        usedUp.push_back(&object);
        return {};
    }

    // One that goes with its first join has no solid yet. The other one knows its rank.
    void keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner) {
        if (isLeft(&one) || !isLeft(&partner)) return;
        if (!one.solid && partner.solid && !partner.solid->joins.empty()) {
            SolidState state;
            state.rank = partner.solid->joins.back().partner;
            giveSolid(one, withState(solidOf(one), state));
        }
        keepOpeningsOf({&one});
    }
};

} // namespace

Result<UsedUp> combineInLevel(Combined wish) {
    SceneObject &object = *wish.object, &partner = *wish.partner;
    settleOpenings(object);
    settleOpenings(partner);
    const Partners partners;
    nameCopies(partners);
    Changes changes(partners);
    std::vector<Combined> pairs = partners.pairs();

    // Who is cut out of whom stays as it is. Two that were joined may part in favour of a cut.
    const auto known = std::ranges::find_if(
        pairs, [&](const Combined& pair) { return pair.has(&object) && pair.has(&partner); });
    const bool isKnown = known != pairs.end() && (known->isCut || !wish.isCut);
    if (isKnown && known->isCut && changes.objects.empty())
        return nothingToDo("The one is cut out of the other already.");
    if (isKnown) {
        wish = *known;
    } else {
        if (known != pairs.end()) {
            pairs.erase(known);
            changes.add(object), changes.add(partner);
        }
        if (wish.isCut && partner.solid && !partner.solid->joins.empty()) changes.add(partner);
        pairs.push_back(wish);
    }
    if (!wish.isCut)
        for (const auto& [from, to] : {std::pair(&object, &partner), {&partner, &object}})
            for (size_t i = 0, count = pairs.size(); i < count; ++i) {
                SceneObject* tool = pairs[i].partner;
                const auto knowsTool = [&](const Combined& pair) {
                    return pair.has(to) && pair.has(tool);
                };
                if (!pairs[i].isCut || pairs[i].object != from ||
                    std::ranges::any_of(pairs, knowsTool) || !standsIn(*tool, *to))
                    continue;
                pairs.push_back({to, tool, true});
                changes.add(*tool);
            }

    const Objects& changed = changes.objects;
    changes.forgetJoinsOfLoneCopies();
    for (SceneObject* one : changed)
        if (auto whole = makeWhole(*one); !whole) return whole.refusal();

    Combining combining;
    const auto isToBeMade = [&](const Combined& pair) {
        return pair == wish || contains(changed, pair.object) || contains(changed, pair.partner);
    };
    const auto areLeft = [&](const Combined& pair) {
        return combining.isLeft(pair.object) && combining.isLeft(pair.partner);
    };
    // The user has chosen other kinds since, or one of them passes through itself now.
    const auto leaveApart = [&](const Combined& pair) {
        forget(pair);
        remark("These two no longer fit together: " + describe(*pair.object) + " and " +
               describe(*pair.partner) + '.');
    };
    bool areMet = isKnown;
    std::vector<Combined> joined;
    Objects tools;
    for (const Combined& pair : pairs) {
        if (!areLeft(pair)) continue;
        if (pair.isCut) {
            if (isToBeMade(pair) && !contains(tools, pair.partner)) tools.push_back(pair.partner);
            continue;
        }
        if (isToBeMade(pair)) {
            if (!fitByKind(pair)) {
                leaveApart(pair);
                continue;
            }
            const auto meet = combining.join(pair);
            if (!meet && pair == wish) return meet.refusal();
            if (!meet) leaveApart(pair);
            if (!meet || !*meet) continue;
            areMet = areMet || pair == wish;
        }
        joined.push_back(pair);
    }
    for (const Combined& pair : pairs)
        if (pair.isCut) joined.push_back(pair);
    for (SceneObject* tool : tools) {
        if (!combining.isLeft(tool)) continue;
        Objects objects;
        for (const Combined& pair : pairs)
            if (pair.isCut && pair.partner == tool && areLeft(pair) &&
                (pair == wish || (fitByKind(pair) && standsIn(*tool, *pair.object))))
                objects.push_back(pair.object);
        objects = withJoinedAround(*tool, objects, joined);
        std::erase_if(objects, [&](SceneObject* one) { return !combining.isLeft(one); });
        if (objects.empty()) continue;
        const bool isWished = wish.isCut && tool == wish.partner;
        // Alone, the cut itself tells whether they meet.
        if (isWished && !isKnown && objects.size() > 1 &&
            !hasFacesWithin(surfaceOf(PlacedSolid(*tool)), PlacedSolid(object)))
            break;
        const auto meet = combining.cutOut(*tool, objects);
        if (!meet && isWished) return meet.refusal();
        if (!meet) leaveApart({objects[0], tool, true});
        areMet = areMet || (isWished && *meet);
    }
    if (!areMet) return nothingToDo("The surfaces of the two objects do not meet.");
    changes.closed.tell("Closed");
    return UsedUp{combining.usedUp};
}

void keepOpeningsOf(const std::vector<const Object*>& gone, const Object* successor) {
    const Partners all, left(gone);
    std::map<SceneObject*, std::vector<const Object*>> openedBy;
    all.forEachJoin([&](SceneObject& object, const Join& join, SceneObject& partner) {
        if (contains(gone, &partner) && !contains(gone, &object) && join.role != Role::tool &&
            !left.of(object, join))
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
