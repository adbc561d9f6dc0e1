#include "editing/boolean_plan.h"

#include <algorithm>
#include <tuple>

#include "editing/bevelled_openings.h"
#include "modelling/lost_walls.h"

namespace korvane {
namespace {

using Role = Join::Role;

// The user may have chosen another kind for one of them since.
bool fitByKind(const LevelJoin& one) {
    return (one.join.role == Role::joined) == (isRoom(*one.object) == isRoom(*one.partner));
}

// Each pair once, in an order that is the same each time.
std::vector<Combined> pairsOf(const std::vector<LevelJoin>& joins) {
    std::vector<Combined> pairs;
    for (const auto& [object, partner, join] : joins) {
        const SolidRank &rank = object->solid->rank, &other = partner->solid->rank;
        if (std::tie(other.number, other.copy) < std::tie(rank.number, rank.copy))
            continue; // it comes from the other side
        const bool isTool = join.role == Role::tool;
        pairs.push_back(
            {isTool ? partner : object, isTool ? object : partner, join.role != Role::joined});
    }
    return pairs;
}

// The operands, and those that are joined with them over joins that hold no longer.
void addReached(BooleanPlan& plan, const std::vector<LevelJoin>& joins) {
    std::vector<SceneObject*> reached{plan.wish.object, plan.wish.partner};
    for (size_t next = 0; next < reached.size(); ++next) {
        SceneObject* one = reached[next];
        if (one->solid && one->solid->isReshaped) plan.addChanged(*one);
        for (const LevelJoin& known : joins) {
            const auto& [object, partner, join] = known;
            if ((object != one && partner != one) || holds(known) || !fitByKind(known)) continue;
            for (SceneObject* each : {object, partner}) {
                plan.addChanged(*each);
                if (!contains(reached, each)) reached.push_back(each);
            }
            const bool isOpened = join.role == Role::joined
                                      ? partner->solid->rank < object->solid->rank
                                      : join.role == Role::cut;
            if (isOpened) plan.addOldOpening(openingOf(known));
        }
    }
}

void endByKind(BooleanPlan& plan, std::vector<LevelJoin>& joins) {
    const auto isChanged = [&](SceneObject* one) {
        return plan.wish.has(one) || contains(plan.changed, one);
    };
    const auto stays = [&](const LevelJoin& known) {
        return fitByKind(known) || (plan.wish.has(known.object) && plan.wish.has(known.partner)) ||
               (!isChanged(known.object) && !isChanged(known.partner));
    };
    const auto ended = std::stable_partition(joins.begin(), joins.end(), stays);
    plan.ended.assign(ended, joins.end());
    joins.erase(ended, joins.end());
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

// Who is cut out of whom stays as it is, unless one of them has got another kind. Two that were
// joined part in favour of a cut.
void addWish(BooleanPlan& plan) {
    SceneObject &object = *plan.wish.object, &partner = *plan.wish.partner;
    const auto known = std::ranges::find_if(
        plan.pairs, [&](const Combined& pair) { return pair.has(&object) && pair.has(&partner); });
    const bool wasKnown = known != plan.pairs.end();
    plan.isKnown =
        wasKnown && (known->isCut ? isRoom(object) != isRoom(partner) : !plan.wish.isCut);
    if (plan.isKnown) {
        plan.wish = *known;
        return;
    }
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
        const auto [object, tool, isCut] = plan.pairs[i];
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

} // namespace

bool BooleanPlan::isToBeMade(const Combined& pair) const {
    if (std::ranges::count(staying, pair, &StayingOpening::pair)) return false;
    return isNew(pair) || contains(changed, pair.object) || contains(changed, pair.partner);
}

void BooleanPlan::addChanged(SceneObject& object) {
    if (object.solid && !contains(changed, &object)) changed.push_back(&object);
}

void BooleanPlan::addOldOpening(const Opening& opening) {
    if (oldOpenings.size() < mostToldOfOpenings && opening.isOpen()) oldOpenings.push_back(opening);
}

BooleanPlan planBoolean(const Combined& wish) {
    BooleanPlan plan;
    plan.wish = wish;
    std::vector<LevelJoin> joins = allJoins();
    addReached(plan, joins);
    std::ranges::copy_if(plan.changed, std::back_inserter(plan.lost),
                         [](const SceneObject* one) { return one->solid->mesh().faces.empty(); });
    if (!plan.lost.empty()) return plan;
    endByKind(plan, joins);
    plan.pairs = pairsOf(joins);
    addWish(plan);
    if (!plan.wish.isCut) {
        addToolsInBoth(plan, *plan.wish.object, *plan.wish.partner);
        addToolsInBoth(plan, *plan.wish.partner, *plan.wish.object);
    }
    plan.hasChanges = !plan.changed.empty();
    keepBevelledOpenings(plan, joins);
    // A tool may stand in more of the level now than when it was cut.
    for (const Combined& pair : plan.pairs)
        if (pair.isCut && contains(plan.changed, pair.object)) plan.addChanged(*pair.partner);
    return plan;
}

} // namespace korvane
