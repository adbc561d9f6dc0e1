#include "editing/joins.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <span>
#include <tuple>

#include "core/box.h"
#include "core/mesh_arrays.h"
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

Join joinNow(const Object& object, const Object& partner, Role role) {
    return joinOf(*object.solid, object, *partner.solid, partner, role);
}

struct Link {
    SceneObject *object, *partner;
    const Join* join; // of the object, as long as that keeps its solid
};

// Whom the joins mean. A copy stands in for the object that it was copied from, where it stands as
// that did.
class Partners {
public:
    explicit Partners(const std::vector<const Object*>& gone = {}) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && !object->solid->staysOpen && checkNotAnimated(*object) &&
                !contains(gone, object.get()))
                objects_.emplace_back(object->solid->rank.number, object.get());
        std::ranges::stable_sort(objects_, {}, &Entry::first);
    }

    SceneObject* of(const Object& object, const Join& join) const { // null when it is gone
        const int32_t wanted = join.partner.number;
        const std::span alike(std::ranges::lower_bound(objects_, wanted, {}, &Entry::first),
                              std::ranges::upper_bound(objects_, wanted, {}, &Entry::first));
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
        return copy ? copy : named;
    }

    // All joins of partners that are there.
    std::vector<Link> links() const {
        std::vector<Link> links;
        for (const auto& [number, object] : objects_)
            for (const Join& join : object->solid->joins)
                if (SceneObject* partner = of(*object, join))
                    links.push_back({object, partner, &join});
        return links;
    }

private:
    using Entry = std::pair<int32_t, SceneObject*>;
    std::vector<Entry> objects_;
};

// Each pair once, in an order that is the same each time.
std::vector<Combined> pairsOf(const std::vector<Link>& links) {
    std::vector<Combined> pairs;
    for (const auto& [object, partner, join] : links) {
        const SolidRank &rank = object->solid->rank, &other = partner->solid->rank;
        const bool isSecond = std::tie(other.number, other.copy) < std::tie(rank.number, rank.copy);
        if (isSecond && std::ranges::count(partner->solid->joins, rank, &Join::partner))
            continue; // it comes from the other side
        const bool isTool = join->role == Role::tool;
        pairs.push_back(
            {isTool ? partner : object, isTool ? object : partner, join->role != Role::joined});
    }
    return pairs;
}

bool mayTouch(const PlacedSolid& a, const PlacedSolid& b) {
    return boxOf(*a.place, a.solid->mesh()).touches(boxOf(*b.place, b.solid->mesh()));
}

bool standsIn(const SceneObject& tool, const SceneObject& object) {
    const PlacedSolid itself(tool), place(object);
    return mayTouch(itself, place) && haveSpaceInCommon(itself, place);
}

// The objects, and all that are joined to them where the tool stands, one by way of the other. Also
// those that it only touches, or they would lack its corners. Not a niche in the tool.
Objects withJoinedAround(SceneObject& tool, Objects objects, const std::vector<Combined>& pairs) {
    const PlacedSolid place(tool);
    for (size_t next = 0; next < objects.size(); ++next)
        for (const Combined& pair : pairs) {
            if (pair.isCut || !pair.has(objects[next])) continue;
            SceneObject* other = pair.otherThan(objects[next]);
            if (!contains(objects, other) && !contains(pairs, Combined{&tool, other, true}) &&
                mayTouch(place, PlacedSolid(*other)))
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
    const Box box = boundingBox(smaller.solid->mesh());
    const Vec3 step = transformDirectionMatrix4(
        stepSince(join, object, partner), setMatrix4Transposed(composePlacement(smaller).normals));
    for (int axis = 0; axis < 3; ++axis)
        if (std::abs(step[axis]) >= box.high[axis] - box.low[axis]) return true;
    return false;
}

class Changes {
public:
    Changes() = default;
    Changes(const Partners& partners, const std::vector<Link>& links) {
        for (const auto& object : theScene.worldObjects)
            if (object->solid && object->solid->isReshaped && !object->solid->staysOpen)
                add(*object);
        for (const auto& [object, partner, join] : links) {
            if (!object->solid->isReshaped && !partner->solid->isReshaped &&
                standAs(*join, *object, *partner))
                continue;
            add(*object);
            const bool isLoneCopy = knowsOnlyTheOriginal(partners, *partner, *object);
            if (isLoneCopy)
                loneCopies_.emplace_back(object, join->partner);
            else
                add(*partner);
            if (!hasLeftItsPlace(*join, *object, *partner)) continue;
            const bool isMaker = object->solid->rank < partner->solid->rank;
            if (isLoneCopy && isMaker) continue; // what it has opened is the original's
            closed.add(isMaker ? *object : *partner, isMaker ? *partner : *object);
        }
    }

    void add(SceneObject& object) { // one without a solid is whole
        if (object.solid && !contains(objects, &object)) objects.push_back(&object);
    }

    // Of a copy that is elsewhere, the joins with what it was not copied along with.
    void forgetJoinsOfLoneCopies() const {
        for (const auto& [copy, rank] : loneCopies_) {
            SolidState state = *copy->solid;
            std::erase_if(state.joins,
                          [&partner = rank](const Join& join) { return join.partner == partner; });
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

// From here on, copies that stand as their originals did are joined with each other. False when
// there are none.
bool nameCopies(const std::vector<Link>& links) {
    std::map<SceneObject*, SolidState> changed;
    for (const auto& [object, partner, join] : links) {
        if (partner->solid->rank == join->partner) continue;
        SolidState& state = changed.try_emplace(object, *object->solid).first->second;
        *std::ranges::find(state.joins, *join) = joinNow(*object, *partner, join->role);
    }
    for (const auto& [object, state] : changed) giveSolid(*object, withState(object->solid, state));
    return !changed.empty();
}

// Of old files, nobody knows what has opened an object: all of it stays open.
void settleOpenings(SceneObject& object) {
    if (!object.solid || !object.solid->staysOpen) return;
    SolidState state = *object.solid;
    state.staysOpen = false;
    giveSolid(object, withState(withOpenings(object.solid, object, lostWalls(object)), state));
}

// Its corners were moved, and no closed shape fits them any more.
void forgetLostSolids() {
    for (const auto& object : theScene.worldObjects) {
        if (!object->solid || !object->solid->isReshaped || !object->solid->mesh().faces.empty())
            continue;
        keepOpeningsOf({object.get()});
        giveSolid(*object, nullptr);
    }
}

Result<void> makeWhole(SceneObject& object) {
    Object whole = withLostWalls(object);
    SolidState state = *whole.solid;
    state.isReshaped = state.isBevelled = false;
    whole.solid = withState(whole.solid, state);
    return replaceMesh(object, std::move(whole));
}

// The user may have chosen another kind for one of them since.
bool fitByKind(const Combined& pair) {
    return pair.isCut == (isRoom(*pair.object) != isRoom(*pair.partner));
}

void forgetJoin(const Combined& pair) {
    for (const auto& [one, other] :
         {std::pair(pair.object, pair.partner), {pair.partner, pair.object}})
        if (one->solid && other->solid)
            giveSolid(*one, withJoin(one->solid, *one, *other->solid, *other, std::nullopt));
}

// Or one of them passes through itself now.
void leaveApart(const Combined& pair) {
    forgetJoin(pair);
    remark("These two no longer fit together: " + describe(*pair.object) + " and " +
           describe(*pair.partner) + '.');
}

// A boolean of two objects, and all that the level needs for it.
class LevelBoolean {
public:
    explicit LevelBoolean(const Combined& wish) : wish_(wish) {}
    Result<CombinedInLevel> run();

private:
    using Meet = Result<bool>;

    void addWish();
    void partFromNeighbours(SceneObject& tool);
    void addToolsInBoth(SceneObject& from, SceneObject& to);
    void addBevelled();
    Result<void> joinAll();
    Result<void> cutAll();
    Meet join(const Combined& pair);
    Meet cutOut(SceneObject& tool, const Objects& objects);
    Result<void> store(SceneObject& object, std::optional<Object>& piece);
    void keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner);

    bool isNew(const Combined& pair) const { return pair == wish_ && !isKnown_; }
    bool isToBeMade(const Combined& pair) const {
        return isNew(pair) || contains(changes_.objects, pair.object) ||
               contains(changes_.objects, pair.partner);
    }
    bool areLeft(const Combined& pair) const {
        return !contains(usedUp_, pair.object) && !contains(usedUp_, pair.partner);
    }

    Combined wish_;
    bool isKnown_ = false, areMet_ = false;
    bool hasChanges_ = false; // or else all other joins hold, and none of them may get lost
    const Partners partners_;
    Changes changes_;
    std::vector<Combined> pairs_;
    Objects usedUp_;
};

Result<CombinedInLevel> LevelBoolean::run() {
    std::vector<Link> links = partners_.links();
    if (nameCopies(links)) links = partners_.links();
    changes_ = Changes(partners_, links);
    pairs_ = pairsOf(links);
    addWish();
    if (isKnown_ && wish_.isCut && changes_.objects.empty())
        return nothingToDo("The one is cut out of the other already.");
    if (!wish_.isCut) {
        addToolsInBoth(*wish_.object, *wish_.partner);
        addToolsInBoth(*wish_.partner, *wish_.object);
    }
    hasChanges_ = !changes_.objects.empty();
    addBevelled();
    // A tool may stand in more of the level now than when it was cut.
    for (const Combined& pair : pairs_)
        if (pair.isCut && contains(changes_.objects, pair.object)) changes_.add(*pair.partner);
    changes_.forgetJoinsOfLoneCopies();
    for (SceneObject* object : changes_.objects)
        if (auto whole = makeWhole(*object); !whole) return whole.refusal();
    if (auto joined = joinAll(); !joined) return joined.refusal();
    if (auto cut = cutAll(); !cut) return cut.refusal();
    if (!areMet_ && !isKnown_) return nothingToDo("The surfaces of the two objects do not meet.");
    changes_.closed.tell("Closed");
    return CombinedInLevel{wish_, usedUp_};
}

// Who is cut out of whom stays as it is, unless one of them has got another kind. Two that were
// joined part in favour of a cut.
void LevelBoolean::addWish() {
    SceneObject &object = *wish_.object, &partner = *wish_.partner;
    const auto known = std::ranges::find_if(
        pairs_, [&](const Combined& pair) { return pair.has(&object) && pair.has(&partner); });
    isKnown_ = known != pairs_.end() && (known->isCut ? fitByKind(*known) : !wish_.isCut);
    if (isKnown_) {
        wish_ = *known;
        return;
    }
    if (known != pairs_.end()) {
        pairs_.erase(known);
        changes_.add(object);
        changes_.add(partner);
    }
    // It has to be whole for that.
    if (wish_.isCut && partner.solid) changes_.add(partner);
    if (wish_.isCut && isRoom(object) == isRoom(partner)) partFromNeighbours(partner);
    pairs_.push_back(wish_);
}

// A room that is cut out of a room is a pillar from then on, into which no other room opens.
void LevelBoolean::partFromNeighbours(SceneObject& tool) {
    std::erase_if(pairs_, [&](const Combined& pair) {
        if (pair.isCut || !pair.has(&tool)) return false;
        SceneObject& neighbour = *pair.otherThan(&tool);
        changes_.add(neighbour);
        changes_.closed.add(tool, neighbour);
        forgetJoin(pair);
        return true;
    });
}

// The tools of the one that stand in the other are cut out of that, too.
void LevelBoolean::addToolsInBoth(SceneObject& from, SceneObject& to) {
    for (size_t i = 0, count = pairs_.size(); i < count; ++i) {
        SceneObject* tool = pairs_[i].partner;
        const auto isKnown = [&](const Combined& pair) { return pair.has(&to) && pair.has(tool); };
        if (!pairs_[i].isCut || pairs_[i].object != &from || std::ranges::any_of(pairs_, isKnown) ||
            !standsIn(*tool, to))
            continue;
        pairs_.push_back({&to, tool, true});
        changes_.add(*tool);
    }
}

// Where two that are joined have been bevelled, their surfaces meet at the edge of the opening and
// nowhere else. Who stands in both needs more, and so does the one when the other is made anew.
void LevelBoolean::addBevelled() {
    const auto isBevelled = [](const Object& one) { return one.solid && one.solid->isBevelled; };
    std::vector<Combined> bevelled;
    for (const Combined& pair : pairs_)
        if (!isNew(pair) && (isBevelled(*pair.object) || isBevelled(*pair.partner)))
            bevelled.push_back(pair);
    const auto add = [&](const Combined& pair) {
        changes_.add(*pair.object);
        changes_.add(*pair.partner);
    };
    if (!isKnown_)
        for (const Combined& pair : bevelled)
            for (const auto& [one, other] :
                 {std::pair(wish_.object, wish_.partner), {wish_.partner, wish_.object}})
                if (pair.has(one) && standsIn(*other, *pair.otherThan(one))) add(pair);
    for (size_t count = 0; count < changes_.objects.size();) {
        count = changes_.objects.size();
        for (const Combined& pair : bevelled)
            if (isToBeMade(pair)) add(pair);
    }
}

// Leaves out the pairs that no longer meet.
Result<void> LevelBoolean::joinAll() {
    std::vector<Combined> left;
    for (const Combined& pair : pairs_) {
        if (!areLeft(pair)) continue;
        if (!pair.isCut && isToBeMade(pair)) {
            const Meet meet = fitByKind(pair) ? join(pair) : Meet(refused(""));
            if (!meet && (isNew(pair) || !hasChanges_)) return meet.refusal();
            if (!meet) leaveApart(pair);
            if (!meet || !*meet) continue;
        }
        left.push_back(pair);
    }
    pairs_ = std::move(left);
    return {};
}

Result<void> LevelBoolean::cutAll() {
    Objects tools;
    for (const Combined& pair : pairs_)
        if (pair.isCut && isToBeMade(pair) && !contains(tools, pair.partner))
            tools.push_back(pair.partner);
    for (SceneObject* tool : tools) {
        Objects objects;
        bool isWished = false;
        for (const Combined& pair : pairs_) {
            if (!pair.isCut || pair.partner != tool || !areLeft(pair)) continue;
            isWished = isWished || isNew(pair);
            if (isNew(pair) || (fitByKind(pair) && standsIn(*tool, *pair.object)))
                objects.push_back(pair.object);
        }
        objects = withJoinedAround(*tool, objects, pairs_);
        std::erase_if(objects, [&](SceneObject* one) { return contains(usedUp_, one); });
        if (objects.empty()) continue;
        if (isWished && objects.size() > 1) { // alone, the cut itself tells
            areMet_ = hasFacesWithin(surfaceOf(PlacedSolid(*tool)), PlacedSolid(*wish_.object));
            if (!areMet_) return {};
        }
        const Meet meet = cutOut(*tool, objects);
        if (!meet && isWished) return meet.refusal();
        for (SceneObject* object : objects)
            if (!meet) leaveApart({object, tool, true});
    }
    return {};
}

LevelBoolean::Meet LevelBoolean::join(const Combined& pair) {
    SceneObject &object = *pair.object, &partner = *pair.partner;
    auto pieces = csgBooleanObjects(object, partner, BooleanOperation::add);
    if (!pieces) return pieces.refusal();
    const bool meet = pieces->isACut || pieces->isBCut;
    if (isNew(pair)) {
        areMet_ = meet;
        if (!meet) return false;
    }
    if (auto stored = store(object, pieces->a); !stored) return stored.refusal();
    if (auto stored = store(partner, pieces->b); !stored) return stored.refusal();
    keepOpeningsOfUsedUp(object, partner);
    keepOpeningsOfUsedUp(partner, object);
    return meet;
}

LevelBoolean::Meet LevelBoolean::cutOut(SceneObject& tool, const Objects& objects) {
    SceneObject& object = *objects[0];
    // A niche is added to its pillar.
    const bool isNiche =
        booleanRolesOf(object, tool, BooleanOperation::add) == BooleanRoles::bCutsA;
    const auto operation = isNiche ? BooleanOperation::add : BooleanOperation::subtract;
    const bool isToolA = booleanRolesOf(object, tool, operation) == BooleanRoles::aCutsB;
    auto pieces = csgBooleanObjects(isToolA ? tool : object, isToolA ? object : tool, operation,
                                    {objects.begin() + 1, objects.end()});
    if (!pieces) return pieces.refusal();
    auto &rest = isToolA ? pieces->a : pieces->b, &left = isToolA ? pieces->b : pieces->a;
    const bool isToolCut = isToolA ? pieces->isACut : pieces->isBCut,
               isObjectCut = isToolA ? pieces->isBCut : pieces->isACut;
    if (objects.size() == 1 && isNew({&object, &tool, true})) {
        // A solid beside the one that it should be taken from would only vanish, and so would one
        // that has given away before what should line the hole. A niche opens what is seen.
        areMet_ = (rest || (isObjectCut && !tool.solid)) && (left || isToolCut) &&
                  (isObjectCut || !isNiche);
        if (!areMet_) return false;
    }
    if (auto stored = store(object, left); !stored) return stored.refusal();
    if (auto stored = store(tool, rest); !stored) return stored.refusal();
    for (auto& [number, piece, isCut] : pieces->others) {
        SceneObject& other = *objects[number + 1];
        if (auto stored = store(other, piece); !stored) return stored.refusal();
        if (!standsIn(tool, other)) forgetJoin({&other, &tool, true});
    }
    keepOpeningsOfUsedUp(tool, object);
    return true;
}

Result<void> LevelBoolean::store(SceneObject& object, std::optional<Object>& piece) {
    if (piece) return replaceMesh(object, std::move(*piece));
    usedUp_.push_back(&object);
    return {};
}

// One that goes with its first join has no solid yet. The other one knows its rank.
void LevelBoolean::keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner) {
    if (!contains(usedUp_, &one) || contains(usedUp_, &partner)) return;
    if (!one.solid && partner.solid && !partner.solid->joins.empty()) {
        SolidState state;
        state.rank = partner.solid->joins.back().partner;
        giveSolid(one, withState(solidOf(one), state));
    }
    keepOpeningsOf({&one});
}

} // namespace

Result<CombinedInLevel> combineInLevel(const Combined& pair) {
    forgetLostSolids();
    settleOpenings(*pair.object);
    settleOpenings(*pair.partner);
    return LevelBoolean(pair).run();
}

Objects keepOpeningsOf(const std::vector<const Object*>& gone, const Object* successor) {
    const Partners all, left(gone);
    nameCopies(left.links()); // which take their places
    struct Loss {
        std::vector<const Object*> makers;
        std::vector<Join> joins;
    };
    std::map<SceneObject*, Loss> losses;
    for (const auto& [object, partner, join] : all.links()) {
        if (!contains(gone, partner) || contains(gone, object) || left.of(*object, *join)) continue;
        if (successor && successor->solid && successor->solid->rank == join->partner) continue;
        Loss& loss = losses[object];
        loss.joins.push_back(*join);
        if (join->role != Role::tool) loss.makers.push_back(partner);
    }
    Objects opened;
    for (const auto& [object, loss] : losses) {
        SolidState state = *object->solid;
        std::erase_if(state.joins,
                      [&joins = loss.joins](const Join& join) { return contains(joins, join); });
        giveSolid(*object, withState(object->solid, state));
        if (loss.makers.empty()) continue;
        std::vector<const Object*> staying;
        for (const Join& join : state.joins) // what a tool stands in opens nothing of it
            if (const SceneObject* partner = left.of(*object, join);
                partner && join.role != Role::tool)
                staying.push_back(partner);
        if (successor && successor->solid) staying.push_back(successor);
        giveSolid(*object, withOpeningsOf(loss.makers, *object, staying));
        opened.push_back(object);
    }
    return opened;
}

void joinInsteadOf(const Objects& parts, Object& whole) {
    if (!whole.solid) return;
    SolidState state = *whole.solid;
    state.joins.clear();
    std::map<SceneObject*, SolidState> others;
    const auto replace = [](std::vector<Join>& joins, const Join& join) {
        std::erase_if(joins, [&](const Join& its) { return its.partner == join.partner; });
        joins.push_back(join);
    };
    const Partners partners;
    for (const auto& [object, partner, join] : partners.links()) {
        if (contains(parts, object) == contains(parts, partner)) continue;
        state.isReshaped = state.isReshaped || !standAs(*join, *object, *partner);
        if (contains(parts, object)) {
            replace(state.joins, joinNow(whole, *partner, join->role));
            continue;
        }
        std::vector<Join>& joins = others.try_emplace(object, *object->solid).first->second.joins;
        std::erase(joins, *join);
        replace(joins, joinNow(*object, whole, join->role));
    }
    for (const auto& [object, its] : others) giveSolid(*object, withState(object->solid, its));
    whole.solid = withState(whole.solid, state);
}

JoinsAmong::JoinsAmong(const Objects& objects) {
    if (std::ranges::none_of(objects, [](const Object* object) { return bool(object->solid); }))
        return;
    const std::set<const SceneObject*> among(objects.begin(), objects.end());
    const Partners partners;
    for (const auto& [object, partner, join] : partners.links())
        if (among.contains(object) && among.contains(partner) && !object->solid->isReshaped &&
            !partner->solid->isReshaped && standAs(*join, *object, *partner))
            held_.push_back({object, partner, join->partner});
}

void JoinsAmong::renew() const {
    for (const auto& [object, partner, rank] : held_) {
        SolidState state = *object->solid;
        state.isReshaped = false;
        giveSolid(*object, withState(object->solid, state));
    }
    renewPlaces();
}

void JoinsAmong::renewPlaces() const {
    for (const auto& [object, partner, rank] : held_) {
        if (!object->solid || !partner->solid) continue;
        SolidState state = *object->solid;
        for (Join& join : state.joins) {
            if (join.partner != rank) continue;
            join = joinNow(*object, *partner, join.role);
            join.partner = rank; // that of the original, where a copy stands in for it
        }
        giveSolid(*object, withState(object->solid, state));
    }
}

void tellWhatStaysOpen(const SceneObject& gone) {
    const auto openingsOf = [](const Object& object) {
        return object.solid && object.solid->openings ? positionsOf(object.solid->openings->mesh())
                                                      : std::vector<Vec3>();
    };
    std::map<const SceneObject*, std::vector<Vec3>> before;
    for (const auto& object : theScene.worldObjects) before[object.get()] = openingsOf(*object);
    Openings open;
    for (const SceneObject* object : keepOpeningsOf({&gone}))
        if (openingsOf(*object) != before[object]) open.add(gone, *object);
    open.tell("Open");
}

} // namespace korvane
