#include "editing/boolean_plan.h"

#include <algorithm>
#include <tuple>

#include "modelling/lost_walls.h"

namespace korvane {
namespace {

using Role = Join::Role;

// Each pair once, in an order that is the same each time.
std::vector<Combined> allPairs() {
    std::vector<Combined> pairs;
    for (const LevelJoin& known : allJoins()) {
        const auto& [object, partner, join] = known;
        const SolidRank &rank = object->solid->rank, &other = partner->solid->rank;
        if (std::tie(other.number, other.copy) < std::tie(rank.number, rank.copy))
            continue; // it comes from the other side
        const bool isTool = join.role == Role::tool;
        pairs.push_back({isTool ? partner : object, isTool ? object : partner,
                         join.role != Role::joined, holds(known)});
    }
    return pairs;
}

// The operands, and those that are joined with them over joins that hold no longer.
void addReached(BooleanPlan& plan) {
    std::vector<SceneObject*> reached{plan.wish.object, plan.wish.partner};
    for (size_t next = 0; next < reached.size(); ++next) {
        SceneObject* one = reached[next];
        if (one->solid && one->solid->isReshaped) plan.addChanged(*one);
        for (const Combined& pair : plan.pairs) {
            if (!pair.has(one) || pair.holds) continue;
            SceneObject* other = pair.otherThan(one);
            plan.addChanged(*one);
            plan.addChanged(*other);
            if (!contains(reached, other)) reached.push_back(other);
        }
    }
    for (const Combined& pair : plan.pairs) {
        if (pair.holds || !contains(reached, pair.object)) continue;
        SceneObject *opened = pair.object, *maker = pair.partner;
        if (!pair.isCut && opened->solid->rank < maker->solid->rank) std::swap(opened, maker);
        const Join& join = *joinWith(*opened, *maker);
        // What has moved on under its hatch is open there again.
        if (isThere(join, *maker) && standsIn(*maker, *opened)) continue;
        plan.addOldOpening(openingOf({opened, maker, join}));
    }
}

// A room that is cut out of a room is a pillar from then on, into which no other room opens.
void partFromNeighbours(BooleanPlan& plan, SceneObject& tool) {
    std::erase_if(plan.pairs, [&](const Combined& pair) {
        if (pair.isCut || !pair.has(&tool)) return false;
        SceneObject& neighbour = *pair.otherThan(&tool);
        plan.addChanged(neighbour);
        plan.addOldOpening({&tool, &neighbour, PlacedSolid(tool)});
        plan.parted.push_back(pair);
        return true;
    });
}

// Who adds a pillar to another room wants a doorway: it is a room again, as it was before the cut.
// But what is new in the room around it becomes a part of the pillar.
void turnBack(BooleanPlan& plan, SceneObject& tool, SceneObject& added) {
    const auto isOfOneKind = [](const Combined& pair) {
        const bool isCutAsRoom = isEmpty(*pair.object) || isRoom(*pair.object); // or a court
        return pair.isCut && isCutAsRoom == isEmpty(*pair.partner);
    };
    bool isCutOut = false, isPart = false;
    for (const Combined& pair : plan.pairs) {
        if (pair.partner != &tool || !isOfOneKind(pair)) continue;
        isCutOut = true;
        isPart = isPart || (!added.solid && standsIn(added, *pair.object));
    }
    if (isRoom(tool) == isRoom(added)) return;
    // Also when the room that it was cut out of is gone.
    const auto isTool = [](const Join& join) { return join.role == Role::tool; };
    if (isRoom(tool) != isEmpty(tool) && tool.solid &&
        std::ranges::none_of(tool.solid->joins, isTool))
        plan.addChanged(tool);
    if (!isCutOut) return;
    plan.turned =
        isPart || isRoom(tool) == isEmpty(tool) ? &added : &tool; // not who looks as its kind
    if (isPart) return;
    plan.addChanged(tool);
    for (Combined& pair : plan.pairs) {
        if (!pair.has(&tool)) continue;
        plan.addChanged(*pair.otherThan(&tool));
        if (isOfOneKind(pair)) pair.isCut = false;
    }
}

// Who is cut out of whom stays as it is, unless one of them has got another kind. Two that were
// joined part in favour of a cut.
void addWish(BooleanPlan& plan) {
    SceneObject &object = *plan.wish.object, &partner = *plan.wish.partner;
    const auto known = std::ranges::find_if(
        plan.pairs, [&](const Combined& pair) { return pair.has(&object) && pair.has(&partner); });
    const bool wasKnown = known != plan.pairs.end();
    plan.isKnown = wasKnown && known->isCut == plan.wish.isCut &&
                   (!known->isCut || isRoom(object) != isRoom(partner));
    if (plan.isKnown) {
        plan.wish = *known;
        // A deleted ceiling covers no pillar any more.
        if (known->isCut && known->object->solid->openings) plan.addChanged(*known->partner);
        return;
    }
    if (!plan.wish.isCut) turnBack(plan, object, partner), turnBack(plan, partner, object);
    if (wasKnown) {
        plan.pairs.erase(known);
        plan.addChanged(object);
        plan.addChanged(partner);
    }
    if (plan.wish.isCut) plan.addChanged(partner);
    if (plan.wish.isCut && isRoom(object) == isRoom(partner)) partFromNeighbours(plan, partner);
    plan.pairs.push_back(plan.wish);
}

// The tools of the one that stand in the other are cut out of that, too.
void addToolsInBoth(BooleanPlan& plan, SceneObject& from, SceneObject& to) {
    for (size_t i = 0, count = plan.pairs.size(); i < count; ++i) {
        const auto [object, tool, isCut, holds] = plan.pairs[i];
        const auto isKnown = [&, itself = tool](const Combined& pair) {
            return pair.has(&to) && pair.has(itself);
        };
        if (!isCut || object != &from || std::ranges::any_of(plan.pairs, isKnown) ||
            !standsIn(*tool, to))
            continue;
        plan.pairs.push_back({&to, tool, true});
        plan.addChanged(*tool);
    }
}

constexpr float openingMargin = 1e-3f; // more than rounding takes

// Turned inside out when the two are apart.
Box placeOfOpening(const Combined& pair) {
    const Box a = boxInWorld(*pair.object), b = boxInWorld(*pair.partner);
    Box common;
    for (int axis = 0; axis < 3; ++axis) {
        common.low[axis] = std::max(a.low[axis], b.low[axis]);
        common.high[axis] = std::min(a.high[axis], b.high[axis]);
    }
    return common.grown(openingMargin);
}

// Where two that are joined have been bevelled, their surfaces meet at the edge of the opening and
// nowhere else. So that stays as it is, as long as neither of the two changes and nothing new is
// joined there.
void keepBevelledOpenings(BooleanPlan& plan) {
    const auto isBevelled = [](const Object* one) { return one->solid && one->solid->isBevelled; };
    std::vector<StayingOpening>& staying = plan.staying;
    for (const Combined& pair : plan.pairs)
        if ((isBevelled(pair.object) || isBevelled(pair.partner)) && !pair.isCut && pair.holds &&
            !(pair == plan.wish))
            staying.push_back({pair, placeOfOpening(pair)});
    std::vector<StayingOpening> made;
    if (!plan.isKnown && !staying.empty())
        made.push_back({plan.wish, placeOfOpening(plan.wish).grown(-3 * openingMargin)});
    for (size_t i = 0; i < made.size(); ++i)
        std::erase_if(staying, [&](const StayingOpening& opening) {
            const auto [object, partner, isCut, holds] = opening.pair;
            if (!(made[i].pair.has(object) || made[i].pair.has(partner)) ||
                !made[i].place.touches(opening.place))
                return false;
            plan.addChanged(*object);
            plan.addChanged(*partner);
            made.push_back(opening);
            return true;
        });
}

} // namespace

bool BooleanPlan::isToBeMade(const Combined& pair) const {
    if (std::ranges::count(staying, pair, &StayingOpening::pair)) return false;
    return isNew(pair) || contains(changed, pair.object) || contains(changed, pair.partner);
}

void BooleanPlan::addChanged(SceneObject& object) {
    if (object.solid && !contains(changed, &object)) changed.push_back(&object);
}

void BooleanPlan::addOldOpening(const Opening& opening) {
    if (oldOpenings.size() < mostToldOfOpenings) oldOpenings.push_back(opening);
}

BooleanPlan planBoolean(const Combined& wish) {
    BooleanPlan plan;
    plan.wish = wish;
    plan.pairs = allPairs();
    // Before the wish is one of the pairs: a new one would count as a join that holds no longer.
    addReached(plan);
    // Of those alone: who is still to come has changed nothing, and so has its closed shape.
    std::ranges::copy_if(plan.changed, std::back_inserter(plan.lost),
                         [](const SceneObject* one) { return one->solid->mesh().faces.empty(); });
    if (!plan.lost.empty()) return plan;
    addWish(plan);
    // Who is a tool of whom may have changed with the wish.
    if (!plan.wish.isCut) {
        addToolsInBoth(plan, *plan.wish.object, *plan.wish.partner);
        addToolsInBoth(plan, *plan.wish.partner, *plan.wish.object);
    }
    // What comes from here on follows from the changes, and is none by itself.
    plan.hasChanges = !plan.changed.empty();
    // When all that is to be made is known: the openings beside it cannot stay.
    keepBevelledOpenings(plan);
    // Last, as each step may have changed an object: its tools may stand in more of the level now
    // than when they were cut.
    for (const Combined& pair : plan.pairs)
        if (pair.isCut && contains(plan.changed, pair.object)) plan.addChanged(*pair.partner);
    return plan;
}

} // namespace korvane
