#include "editing/boolean_commands.h"

#include <algorithm>
#include <memory>

#include "core/enclosure.h"
#include "core/object_kinds.h"
#include "core/solid.h"
#include "editing/edit_objects.h"
#include "editing/joins.h"
#include "editing/object_kind_commands.h"
#include "editing/pair_refusal.h"
#include "editor/editor_state.h"
#include "modelling/booleans.h"
#include "modelling/placed_solids.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

constexpr size_t mostFacesWithoutQuestion = 5000;

Result<WorldObjectPair> operands() {
    if (editor.multipleSelectionMode) return notDone();
    const auto pair = worldPairToEdit();
    if (!pair) return needsObjectPair();
    return *pair;
}

// A solid beside the one that it should be taken from would only vanish, and so would one that has
// given away before what should line the hole.
bool areApart(const WorldObjectPair& pair, const BooleanPieces& pieces,
              BooleanOperation operation) {
    const BooleanRoles roles = booleanRolesOf(pair.current, pair.second, operation);
    if (roles == BooleanRoles::joined) return !pieces.isACut && !pieces.isBCut;
    const bool isToolA = roles == BooleanRoles::aCutsB;
    if (!(isToolA ? pieces.a : pieces.b) && (isToolA ? pair.current : pair.second).solid)
        return true;
    return (!pieces.isACut && !pieces.b) || (!pieces.isBCut && !pieces.a);
}

bool looksOutwards(const SceneObject& object) {
    const Object& shape = object.solid ? object.solid->mesh() : object;
    return enclosesSpace(shape) && !facesLookInwards(shape);
}

// Merged bodies are "Empty", and look as before. Beside another body they are bodies still, and so
// are pillars that are cut out of a room.
void takeMergedForBody(const WorldObjectPair& pair, BooleanOperation operation) {
    SceneObject& merged = isRoom(pair.second) ? pair.second : pair.current;
    const SceneObject& other = isRoom(pair.second) ? pair.current : pair.second;
    if (!isRoom(merged) || (isRoom(other) && operation != BooleanOperation::subtract)) return;
    if (!looksOutwards(merged) || (isRoom(other) && looksOutwards(other))) return;
    setKindKeepingLook(merged, kindExterior);
    remark("The kind of " + describe(merged) + " is \"Exterior\" now, as it looks outwards.");
}

// The same two objects give another result when one of them is "Empty", and nothing shows that.
void tellOfRoom(const WorldObjectPair& pair, BooleanOperation operation) {
    const bool isRoom = pair.current.attribute == kindInterior;
    if (isRoom == (pair.second.attribute == kindInterior)) return;
    const bool currentCuts =
        booleanRolesOf(pair.current, pair.second, operation) == BooleanRoles::aCutsB;
    const SceneObject &cut = currentCuts ? pair.second : pair.current,
                      &tool = currentCuts ? pair.current : pair.second;
    remark("Taken for a room, as it is \"Empty\": " +
           describe(isRoom ? pair.current : pair.second) + '.');
    remark("Cut out of " + describe(cut) + ": " + describe(tool) + '.');
}

// Then they may pass through each other, which no cut can follow.
std::string hintFor(const WorldObjectPair& pair) {
    for (const SceneObject* object : {&pair.current, &pair.second})
        if (object->solid && object->solid->isMixed)
            return " Walls of " + describe(*object) +
                   " may pass through each other since it got another shape. Undo that, cut first, "
                   "and change it then.";
    return "";
}

Result<void> combine(BooleanOperation operation) {
    const auto pair = operands();
    if (!pair) return pair.refusal();
    for (const SceneObject* object : {&pair->current, &pair->second})
        if (auto still = checkNotAnimated(*object); !still) return still;
    takeMergedForBody(*pair, operation);
    SceneObject &current = pair->current, &second = pair->second;
    BooleanRoles roles = booleanRolesOf(current, second, operation);
    SceneObject &object = roles == BooleanRoles::aCutsB ? second : current,
                &tool = roles == BooleanRoles::aCutsB ? current : second;
    const bool isCut = roles != BooleanRoles::joined;
    settleOpenings(object);
    settleOpenings(tool);
    const auto knows = [&] {
        return object.solid && tool.solid &&
               std::ranges::any_of(object.solid->joins, [&](const Join& join) {
                   return join.partner == tool.solid->rank;
               });
    };
    const bool wasCut = isCut && tool.solid && !tool.solid->joins.empty();
    const auto remade = remakeJoins(wasCut && !knows() ? NewCut{&object, &tool} : NewCut());
    if (!remade) return remade.refusal();
    std::vector<SceneObject*> usedUp = remade->usedUp;
    const auto isGone = [&](const SceneObject& one) {
        return std::ranges::count(usedUp, &one) > 0;
    };
    const auto finish = [&]() -> Result<void> {
        std::string gone;
        for (const SceneObject* one : usedUp)
            gone += (gone.empty() ? "Nothing is left of " : " and ") + describe(*one);
        if (!gone.empty()) showViewMessage(gone + ". Ctrl+Z brings it back.");
        removeUsedUp(usedUp);
        return {};
    };
    if (isGone(current) || isGone(second) || remade->isCut) return finish();
    if (wasCut) {
        if (remade->isAnyRemade && knows()) return finish();
        return nothingToDo(knows() ? "The one is cut out of the other already."
                                   : "The surfaces of the two objects do not meet.");
    }

    std::vector<SceneObject*> others;
    if (isCut && object.solid && isClosed(tool)) others = joinedAround(object, tool);
    if (!others.empty() && !hasFacesWithin(tool, PlacedSolid(object)))
        return nothingToDo("The surfaces of the two objects do not meet.");
    auto pieces = csgBooleanObjects(current, second, operation, {others.begin(), others.end()});
    if (!pieces) return refused(pieces.reason() + hintFor(*pair));
    if (areApart(*pair, *pieces, operation)) {
        if (remade->isAnyRemade) return finish();
        return nothingToDo("The surfaces of the two objects do not meet.");
    }
    tellOfRoom(*pair, operation);
    if (!isCut)
        for (auto* piece : {&pieces->a, &pieces->b})
            if (*piece) (*piece)->cutsAsSolid = editor.booleanGhosts;

    std::vector<std::pair<SceneObject*, std::optional<Object>*>> changes{{&current, &pieces->a},
                                                                         {&second, &pieces->b}};
    for (auto& [number, piece, isOtherCut] : pieces->others) {
        changes.push_back({others[number], &piece});
        if (isOtherCut)
            remark("Cut, too, as it is joined there: " + describe(*others[number]) + '.');
    }
    for (const auto& [one, piece] : changes) {
        if (!*piece) {
            usedUp.push_back(one);
            continue;
        }
        if (auto stored = replaceMesh(*one, std::move(**piece)); !stored) return stored;
    }
    for (SceneObject* one : {&current, &second}) { // to be found as what has opened the other one
        const SceneObject& other = one == &current ? second : current;
        if (!isGone(*one) || one->solid || !other.solid || other.solid->joins.empty()) continue;
        SolidState state;
        state.rank = other.solid->joins.back().partner;
        giveSolid(*one, withState(solidOf(*one), state));
    }
    keepOpeningsOf({usedUp.begin(), usedUp.end()});
    if (!isCut && usedUp.empty())
        if (auto cut = cutToolsOutOf(object, tool); !cut) return cut;
    return finish();
}

} // namespace

Result<void> addBoolean() { return combine(BooleanOperation::add); }

Result<void> subBoolean() { return combine(BooleanOperation::subtract); }

Result<void> splitBoolean() {
    const auto pair = operands();
    if (!pair) return pair.refusal();
    SceneObject& object = pair->current;
    if (auto still = checkNotAnimated(object); !still) return still;
    auto pieces = csgBooleanObjects(object, pair->second, BooleanOperation::split);
    if (!pieces) return pieces.refusal();
    std::optional<Object>&outside = pieces->a, &inside = pieces->b;
    if (!outside || !inside) return nothingToDo();

    if (auto added = appendToScene(theScene.worldObjects, std::move(*inside)); !added)
        return added.refusal();
    return replaceMesh(object, std::move(*outside));
}

bool isBooleanHeavy() {
    const auto pair = operands();
    return pair && std::max(pair->current.faces.size(), pair->second.faces.size()) >
                       mostFacesWithoutQuestion;
}

MacroWords booleanWords() {
    return {{"BOOLEAN ADD", withoutArguments(addBoolean)},
            {"BOOLEAN SUB", withoutArguments(subBoolean)}};
}

} // namespace korvane
