#include "editing/boolean_commands.h"

#include <algorithm>

#include "core/enclosure.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/solid.h"
#include "editing/edit_objects.h"
#include "editing/joins.h"
#include "editing/level_boolean.h"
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

// By their kinds. But a joined court is a room, and two that are seen from outside are joined, also
// when one is "Empty", as merged bodies and many pillars are.
BooleanRoles rolesOf(const SceneObject& a, const SceneObject& b, BooleanOperation operation) {
    const bool isAdded = operation == BooleanOperation::add;
    if (isAdded && isEmpty(a) != isEmpty(b) && !isRoom(a) && !isRoom(b))
        return BooleanRoles::joined;
    const auto countsAsRoom = [](const Object& one) { return isEmpty(one) || isCourt(one); };
    return booleanRolesOf(countsAsRoom(a), countsAsRoom(b), operation);
}

bool isMergedBody(const SceneObject& one) { // it is "Empty", and looks as before
    const bool isOfSeveral =
        !one.solid || (one.solid->isMixed &&
                       !std::ranges::count(one.solid->joins, Join::Role::tool, &Join::role));
    return isEmpty(one) && isOfSeveral && !isRoom(one);
}

// Whether they are cut or cut another one, merged bodies are bodies still.
void takeMergedForBody(const WorldObjectPair& pair) {
    for (const auto& [one, other] :
         {std::pair(&pair.current, &pair.second), {&pair.second, &pair.current}}) {
        if (!isMergedBody(*one) || (isEmpty(*other) && !isRoom(*other))) continue;
        setKindKeepingLook(*one, kindExterior);
        remark("The kind of " + describe(*one) + " is \"Exterior\" now, as it looks outwards.");
    }
}

// The same two objects give another result when one of them is "Empty", and nothing shows that.
void tellOfRoom(const Combined& pair) {
    const SceneObject &object = *pair.object, &tool = *pair.partner;
    if (isEmpty(tool) == isEmpty(object)) return;
    if (isEmpty(tool)) remark("Taken for a room, as it is \"Empty\": " + describe(tool) + '.');
    remark("Cut out of " + describe(object) + ": " + describe(tool) + '.');
}

// Who had the wrong one of the two current sees a room vanish.
bool isHardlyAnythingLeft(const Combined& pair) {
    constexpr float share = 0.05f;
    const SceneObject& tool = *pair.partner;
    if (!pair.isCut || !tool.solid || !pair.object->solid) return false;
    const float left = computeBoundingBoxVolume(tool), whole = tool.solid->rank.size;
    return whole > pair.object->solid->rank.size && left < share * whole &&
           left < share * computeBoundingBoxVolume(tool.solid->mesh()); // it may have been scaled
}

Result<void> combine(BooleanOperation operation) {
    const auto operandPair = operands();
    if (!operandPair) return operandPair.refusal();
    SceneObject &current = operandPair->current, &second = operandPair->second;
    for (const SceneObject* object : {&current, &second})
        if (auto still = checkNotAnimated(*object); !still) return still;
    // Also where one of them lines a niche, and is to become a bay.
    const Join* known = joinWith(current, second);
    const bool isNiche =
        known && known->role != Join::Role::joined && isEmpty(current) != isEmpty(second);
    if (operation == BooleanOperation::subtract || isNiche) takeMergedForBody(*operandPair);
    const BooleanRoles roles = rolesOf(current, second, operation);
    const bool currentCuts = roles == BooleanRoles::aCutsB;
    const auto done =
        combineInLevel({currentCuts ? &second : &current, currentCuts ? &current : &second,
                        roles != BooleanRoles::joined});
    if (!done) return done.refusal();
    const Combined& pair = done->pair;
    if (pair.isCut && !done->areApart) tellOfRoom(pair);
    if (roles == BooleanRoles::joined)
        for (SceneObject* object : {&current, &second})
            if (object->cutsAsSolid != editor.booleanGhosts)
                changeMesh(*object).cutsAsSolid = editor.booleanGhosts;
    std::string gone;
    for (const SceneObject* one : done->usedUp)
        gone += (gone.empty() ? "Nothing is left of " : " and ") + describe(*one);
    if (gone.empty() && isHardlyAnythingLeft(pair))
        gone = "Only what lines the hole in " + describe(*pair.object) + " is left of " +
               describe(*pair.partner);
    if (!gone.empty()) showViewMessage(gone + ". Ctrl+Z brings it back.");
    removeUsedUp(done->usedUp);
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

    keepOpeningsOf({&object}, true); // what its pieces are open to is not known any more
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
