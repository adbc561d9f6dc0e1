#include "editing/boolean_commands.h"

#include <algorithm>
#include <memory>

#include "core/enclosure.h"
#include "core/object_kinds.h"
#include "core/solid.h"
#include "editing/closed_levels.h"
#include "editing/edit_meshes.h"
#include "editing/moved_rooms.h"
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
    std::vector<SceneObject*> others;
    for (const auto& object : theScene.worldObjects)
        if (object.get() != &pair->current && object.get() != &pair->second &&
            checkNotAnimated(*object))
            others.push_back(object.get());
    const bool hasOpened = lookForOpenings();
    auto pieces =
        csgBooleanObjects(pair->current, pair->second, operation, {others.begin(), others.end()});
    if (!pieces) return refused(pieces.reason() + hintFor(*pair));
    if (areApart(*pair, *pieces, operation)) {
        if (!pieces->areWallsBack)
            return nothingToDo("The surfaces of the two objects do not meet.");
        remark("The two do not meet, but walls that had gone are back.");
    }

    tellOfRoom(*pair, operation);
    const BooleanRoles roles = booleanRolesOf(pair->current, pair->second, operation);
    if (roles == BooleanRoles::joined) {
        if (auto closed = checkStaysClosed(*pair, *pieces, hasOpened); !closed) return closed;
        for (auto* piece : {&pieces->a, &pieces->b})
            if (*piece) (*piece)->cutsAsSolid = editor.booleanGhosts;
    }

    std::vector<std::pair<SceneObject*, std::optional<Object>*>> changes{
        {&pair->current, &pieces->a}, {&pair->second, &pieces->b}};
    for (auto& [number, piece, isCut] : pieces->others) {
        changes.push_back({others[number], &piece});
        if (isCut) remark("Cut, too, as it is joined there: " + describe(*others[number]) + '.');
    }
    std::vector<const SceneObject*> changed;
    std::vector<Object> before;
    std::vector<SceneObject*> usedUp;
    for (const auto& [object, piece] : changes) {
        changed.push_back(object);
        if (roles != BooleanRoles::joined)
            before.push_back(copyWholeObject(static_cast<const Object&>(*object)));
        if (!*piece) {
            usedUp.push_back(object);
            continue;
        }
        if (auto stored = replaceMesh(*object, std::move(**piece)); !stored) return stored;
    }
    const size_t tool = roles == BooleanRoles::bCutsA ? 1 : 0;
    for (size_t i = 0; i < before.size(); ++i) {
        if (i == tool) continue;
        const KnownCut cut{before[tool], changed};
        letNeighboursFollow(*changed[i], before[i], &cut);
    }
    std::string gone;
    for (const SceneObject* object : usedUp)
        gone += (gone.empty() ? "Nothing is left of " : " and ") + describe(*object);
    if (!gone.empty()) showViewMessage(gone + ". Ctrl+Z brings it back.");
    removeUsedUp(usedUp);
    noteWhereRoomsStand();
    return {};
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
