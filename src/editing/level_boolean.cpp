#include "editing/level_boolean.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <tuple>

#include "core/box.h"
#include "core/object_geometry.h"
#include "editing/joins.h"
#include "editor/editor_state.h"
#include "modelling/booleans.h"
#include "modelling/lost_walls.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

using Role = Join::Role;
using Objects = std::vector<SceneObject*>;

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
            if (object->solid && object->solid->isReshaped && !object->solid->staysOpen &&
                checkNotAnimated(*object))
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
    OpenedBy closed;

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

// Of old files, nobody knows what has opened an object: all of it stays open.
void settleOpenings(SceneObject& object) {
    if (!object.solid || !object.solid->staysOpen) return;
    SolidState state = *object.solid;
    state.staysOpen = false;
    giveSolid(object, withState(withOpenings(object.solid, object, lostWalls(object)), state));
}

// Its corners were moved, and no closed shape fits them any more.
void forgetLostSolids() {
    for (const auto& object : theScene.worldObjects)
        if (object->solid && object->solid->isReshaped && object->solid->mesh().faces.empty())
            forgetSolid(*object);
}

// Between two that are joined, in the world. With more room around it than rounding takes, or less.
struct Opening {
    explicit Opening(const Combined& itsPair)
        : pair(itsPair),
          place(commonPart(boxInWorld(*pair.object), boxInWorld(*pair.partner)).grown(margin)) {}

    static Box commonPart(const Box& a, const Box& b) { // turned inside out when they are apart
        Box common;
        for (int axis = 0; axis < 3; ++axis) {
            common.low[axis] = std::max(a.low[axis], b.low[axis]);
            common.high[axis] = std::min(a.high[axis], b.high[axis]);
        }
        return common;
    }

    static constexpr float margin = 1e-3f;

    Combined pair;
    Box place;
};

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

bool areLinked(const Combined& pair) {
    const SharedSolid &solid = pair.object->solid, &other = pair.partner->solid;
    return solid && other && std::ranges::count(solid->joins, other->rank, &Join::partner);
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
    void holdBevelled(const std::vector<Link>& links);
    std::vector<Box> changedPlaces(const std::vector<Link>& links) const;
    Result<void> makeWhole(SceneObject& object);
    Result<void> joinAll();
    Result<void> cutAll();
    Objects objectsToCut(SceneObject& tool);
    Meet join(const Combined& pair);
    Meet cutOut(SceneObject& tool, const Objects& objects);
    Result<void> store(SceneObject& object, std::optional<Object>& piece);
    void keepOpeningsOfUsedUp(SceneObject& one, const SceneObject& partner);

    bool isNew(const Combined& pair) const { return pair == wish_ && !isKnown_; }
    bool isToBeMade(const Combined& pair) const {
        if (std::ranges::count(held_, pair, &Opening::pair)) return false;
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
    std::vector<Opening> held_; // of bevelled ones, which stay as they are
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
    holdBevelled(links);
    // A tool may stand in more of the level now than when it was cut.
    for (const Combined& pair : pairs_)
        if (pair.isCut && contains(changes_.objects, pair.object)) changes_.add(*pair.partner);
    // Where one of two has got another kind since, they part, and neither keeps its opening.
    size_t changed;
    do {
        changed = changes_.objects.size();
        for (const Combined& pair : pairs_)
            if (!isNew(pair) && !fitByKind(pair) && isToBeMade(pair)) {
                changes_.add(*pair.object);
                changes_.add(*pair.partner);
            }
    } while (changes_.objects.size() != changed);
    changes_.forgetJoinsOfLoneCopies();
    for (SceneObject* object : changes_.objects)
        if (auto whole = makeWhole(*object); !whole) return whole.refusal();
    if (auto joined = joinAll(); !joined) return joined.refusal();
    if (auto cut = cutAll(); !cut) return cut.refusal();
    if (!areMet_ && !isKnown_) return nothingToDo("The surfaces of the two objects do not meet.");
    changes_.closed.tell("Closed");
    return CombinedInLevel{wish_, isKnown_ && !areLinked(wish_), usedUp_};
}

// But for the openings to those that stay as they are.
Result<void> LevelBoolean::makeWhole(SceneObject& object) {
    std::vector<Box> staying;
    for (const Opening& opening : held_)
        if (opening.pair.has(&object)) staying.push_back(opening.place);
    Object whole = withLostWalls(object, staying);
    if (staying.empty()) whole.solid = anchoredInMiddle(whole.solid);
    SolidState state = *whole.solid;
    state.isReshaped = false;
    whole.solid = withState(whole.solid, state);
    return replaceMesh(object, std::move(whole));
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
        // From the bank, one may have come back as it was before.
        if (!areLinked(wish_) || !areLinked({wish_.partner, wish_.object, wish_.isCut})) {
            changes_.add(object);
            changes_.add(partner);
        }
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
        if (!pairs_[i].isCut || pairs_[i].object != &from || !fitByKind(pairs_[i]) ||
            std::ranges::any_of(pairs_, isKnown) || !standsIn(*tool, to))
            continue;
        pairs_.push_back({&to, tool, true});
        changes_.add(*tool);
    }
}

// Where two that are joined have been bevelled, their surfaces meet at the edge of the opening and
// nowhere else. So they stay as they are, but for those in whose opening something else changes:
// these are joined anew.
void LevelBoolean::holdBevelled(const std::vector<Link>& links) {
    if (isKnown_ && changes_.objects.empty()) return;
    const auto isBevelled = [](const Object& one) { return one.solid && one.solid->isBevelled; };
    for (const Combined& pair : pairs_)
        if (!pair.isCut && !isNew(pair) && (isBevelled(*pair.object) || isBevelled(*pair.partner)))
            held_.emplace_back(pair);
    if (held_.empty()) return;
    const std::vector<Box> changed = changedPlaces(links);
    for (size_t count = 0; count != held_.size();) {
        count = held_.size();
        std::vector<Box> places = changed;
        // The walls of openings that touch each other come back as one.
        for (const Combined& pair : pairs_)
            if (isToBeMade(pair) && !isNew(pair)) places.push_back(Opening(pair).place);
        std::erase_if(held_, [&](const Opening& opening) {
            if (std::ranges::none_of(
                    places, [&](const Box& place) { return place.touches(opening.place); }))
                return false;
            changes_.add(*opening.pair.object);
            changes_.add(*opening.pair.partner);
            return true;
        });
    }
}

std::vector<Box> LevelBoolean::changedPlaces(const std::vector<Link>& links) const {
    std::vector<Box> places;
    if (!isKnown_) // who only touches an opening changes nothing there
        places.push_back(Opening(wish_).place.grown(-3 * Opening::margin));
    Objects moved;
    for (const auto& [object, partner, join] : links) {
        if (object->solid->isReshaped || partner->solid->isReshaped ||
            object->rotation != join->rotation || partner->rotation != join->partnerRotation ||
            standAs(*join, *object, *partner))
            continue;
        const Box itself = boxInWorld(*object), now = boxInWorld(*partner);
        const Vec3 step = stepSince(*join, *object, *partner);
        for (const Box& place : {now, Box{now.low - step, now.high - step}})
            places.push_back(Opening::commonPart(itself, place));
        moved.push_back(object);
    }
    for (const SceneObject* object : changes_.objects)
        if (!contains(moved, object)) places.push_back(boxInWorld(*object));
    return places;
}

// Leaves out the pairs that no longer meet.
Result<void> LevelBoolean::joinAll() {
    std::vector<Combined> left;
    for (const Combined& pair : pairs_) {
        if (!areLeft(pair)) continue;
        if (!pair.isCut && isToBeMade(pair)) {
            const Meet meet = fitByKind(pair) ? join(pair) : Meet(refused(""));
            if (!meet && (isNew(pair) || !hasChanges_)) return meet.refusal();
            if (!meet && areLinked(pair)) leaveApart(pair); // a lone copy was never joined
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
        const Objects objects = objectsToCut(*tool);
        if (objects.empty()) continue;
        const bool isWished = wish_.partner == tool && isNew(wish_);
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

// The tool may stand in none of its objects any more, and have gone on into a neighbour.
Objects LevelBoolean::objectsToCut(SceneObject& tool) {
    Objects objects;
    for (const Combined& pair : pairs_) {
        if (!pair.isCut || pair.partner != &tool || !areLeft(pair)) continue;
        if (isNew(pair) || fitByKind(pair))
            objects.push_back(pair.object);
        else
            forgetJoin(pair);
    }
    objects = withJoinedAround(tool, objects, pairs_);
    std::erase_if(objects, [&](SceneObject* one) { return contains(usedUp_, one); });
    const auto isCut = [&](SceneObject* one) {
        return isNew({one, &tool, true}) || standsIn(tool, *one);
    };
    const auto others = std::stable_partition(objects.begin(), objects.end(), isCut);
    const auto isApart = [&, standsInNone = others == objects.begin()](SceneObject* one) {
        return standsInNone || !mayTouch(PlacedSolid(tool), PlacedSolid(*one));
    };
    const auto apart = std::stable_partition(others, objects.end(), std::not_fn(isApart));
    for (auto one = apart; one != objects.end(); ++one) forgetJoin({*one, &tool, true});
    objects.erase(apart, objects.end());
    return objects;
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
        const SharedSolid solid = solidOf(one);
        SolidState state = *solid;
        state.rank = partner.solid->joins.back().partner;
        giveSolid(one, withState(solid, state));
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

} // namespace korvane
