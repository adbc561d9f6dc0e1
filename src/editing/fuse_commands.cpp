#include "editing/fuse_commands.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/pivot.h"
#include "core/vertex_face_pool.h"
#include "editing/edit_objects.h"
#include "editing/joins.h"
#include "editing/object_bones.h"
#include "editing/object_kind_commands.h"
#include "editing/pair_refusal.h"
#include "editor/editor_state.h"
#include "modelling/placed_solids.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

constexpr float distanceToFusedObject = 10; // of the camera
constexpr auto newObjectName = "OBJ";

// In a multiple selection nothing shows that an object outside it is the second one.
Result<WorldObjectPair> pairToFuse() {
    const auto pair = worldPairToEdit();
    if (!pair) return needsObjectPair();
    const auto isChosen = [](const SceneObject& object) {
        return object.selected || std::ranges::count(selectedInTurn, &object) > 0;
    };
    if (editor.multipleSelectionMode && !(isChosen(pair->current) && isChosen(pair->second)))
        return nothingToDo(
            "The current and the second object are fused, and both must be selected. Double-click "
            "the one, then the other.");
    return *pair;
}

// A panel's script runs for both of a pair, which is fused once: when it is the current one's turn.
bool isTurnOfSecondObject() { return !selectedInTurn.empty() && currentObject() == secondObject(); }

// All stay marked as selected, so that nothing shows which of them are one now.
void tellOfOthersSelected(const std::string& fused) {
    if (editor.multipleSelectionMode && objectsToEdit().size() > 1)
        remark("One now: " + fused +
               ". The others are still apart. SendMessage(514) makes one of all: see \"?\", "
               "\"Tutorials\", \"Panels of your own\".");
}

// Of objects that become one, in the same axes. Null when those that were joined lack nothing
// together. Else theirs are united, and bodies taken out of the rooms in which they stand; the
// others only add their surface.
SharedSolid solidOfAll(std::vector<Object> parts) {
    const auto wasJoined = [](const Object& part) { return part.solid != nullptr; };
    const auto firstOther = std::stable_partition(parts.begin(), parts.end(), wasJoined);
    Object surface;
    for (auto part = parts.begin(); part != firstOther; ++part) appendMesh(*part, surface);
    // It takes one boolean for each, and more than a level has would take seconds.
    constexpr size_t mostFaces = 2000;
    if (surface.faces.size() > mostFaces || isClosed(surface)) return nullptr;
    std::stable_partition(parts.begin(), firstOther, isRoom);
    Object& whole = parts[0];
    const bool isWholeRoom = isRoom(whole); // later its solid is still to be made
    for (auto part = parts.begin() + 1; part != firstOther; ++part)
        whole.solid = isRoom(*part) == isWholeRoom ? uniteSolids(whole, *part)
                                                   : cutSolid(whole, *part, KeptPart::outside);
    std::vector<SharedSolid> others;
    for (auto part = firstOther; part != parts.end(); ++part) others.push_back(solidOf(*part));
    const auto make = [solid = whole.solid, others] {
        Object mesh = copyWholeObject(solid->mesh());
        for (const SharedSolid& other : others)
            if (isClosed(other->mesh())) appendMesh(other->mesh(), mesh);
        return mesh;
    };
    SolidState state = *whole.solid;
    state.isMixed = state.isMixed || !others.empty();
    return std::make_shared<const Solid>(make, state, whole.solid->openings);
}

// The solid is moved when somebody needs it.
void movePivotOfFused(Object& fused, Vec3 place) {
    const SharedSolid solid = std::exchange(fused.solid, nullptr);
    const auto before = placeOf(fused);
    movePivotTo(fused, place);
    fused.solid = movedSolid(solid, *before, fused);
}

// Not turned, with its pivot at the given place. Far from the origin, world positions would cost
// the vertices their last digits.
Result<Object> fuse(const std::vector<SceneObject*>& objects, Vec3 pivot) {
    VertexFacePool pool;
    std::vector<Object> parts; // none when no object was joined
    const bool wasJoined = std::ranges::any_of(
        objects, [](const SceneObject* object) { return object->solid != nullptr; });
    for (const SceneObject* object : objects) {
        if (auto still = checkNotAnimated(*object); !still) return still.refusal();
        Object part = duplicateObject(*object);
        part.position -= pivot;
        bakeObjectTransform(part);
        if (!isEmpty(part)) flipObjectFaces(part, true); // drawn from the back
        part.attribute = kindInterior;
        if (auto fits = appendObjectToPoolLocal(pool, part); !fits) return fits.refusal();
        if (!wasJoined) continue;
        part.position = part.rotation = {};
        parts.push_back(std::move(part));
    }
    Object fused = createObjectFromPool(pool);
    fused.solid = solidOfAll(std::move(parts));
    fused.position = pivot;
    clearFaceTags(fused);
    return fused;
}

// They stay where they are in the world.
void takeBones(SceneObject& object, const SceneObject& from) {
    if (&object == &from) return;
    changeObject(object).skeleton = from.skeleton;
    object.boneNodes = from.boneNodes;
    transformObjectBones(object, matrixBetween(from, object));
}

Result<void> replacePair(const WorldObjectPair& pair, Object fused) {
    const std::string both = describe(pair.current) + " and " + describe(pair.second);
    const uint32_t kind = pair.current.hasBones() ? kindExterior : kindInterior;
    const bool isNewKind = pair.current.attribute != kind || pair.second.attribute != kind;
    joinInsteadOf({&pair.current, &pair.second}, fused);
    if (auto stored = replaceMesh(pair.current, std::move(fused)); !stored) return stored;
    pair.current.attribute = kindInterior; // so its faces look now
    if (pair.current.hasBones()) setKindKeepingLook(pair.current, kindExterior);
    const std::string nameOfSecond = pair.second.name;
    removeFromScene(pair.second);
    if (isNewKind) tellOfKind(pair.current);
    if (nameOfSecond != newObjectName && nameOfSecond != pair.current.name)
        remark("The name \"" + nameOfSecond + "\" is gone.");
    tellOfOthersSelected(both);
    return {};
}

} // namespace

Result<void> mergeWithSecondObject() {
    if (isTurnOfSecondObject()) return {};
    const auto pair = pairToFuse();
    if (!pair) return pair.refusal();
    const SceneObject& leader = pair->second.hasBones() ? pair->second : pair->current;
    auto fused = fuse({&pair->current, &pair->second}, leader.position);
    if (!fused) return fused.refusal();
    if (leader.hasBones())
        takeBones(pair->current, leader);
    else
        movePivotOfFused(*fused, computeVertexCentroid(*fused));
    return replacePair(*pair, std::move(*fused));
}

Result<void> addToSelected() {
    if (isTurnOfSecondObject()) return {};
    const auto pair = pairToFuse();
    if (!pair) return pair.refusal();
    auto fused = fuse({&pair->current, &pair->second}, pair->current.position);
    if (!fused) return fused.refusal();
    return replacePair(*pair, std::move(*fused));
}

Result<void> fuseSelectedObjects() {
    const std::vector<SceneObject*> objects = objectsToEdit();
    if (editor.addedObjectMode || !editor.multipleSelectionMode || objects.empty())
        return notDone();
    auto fused = fuse(objects, objects[0]->position);
    if (!fused) return fused.refusal();
    movePivotOfFused(*fused, computeBoundingBoxCentre(*fused));
    fused->name = newObjectName;

    const bool wereEmpty = std::ranges::all_of(
        objects, [](const SceneObject* object) { return object->attribute == kindInterior; });
    joinInsteadOf(objects, *fused);
    const SharedSolid solid = fused->solid;
    removeFromScene(objects);
    const auto added = appendToScene(theScene.worldObjects, std::move(fused));
    if (!added) return added.refusal();
    giveSolid(**added, solid); // it is no copy: its neighbours know it by this one
    editor.multipleSelectionMode = false;
    editor.selectionRectState = {};
    makeCurrent(**added);
    if (!wereEmpty) tellOfKind(**added);
    clampObjectIndexes();
    editor.cameraDistance = distanceToFusedObject;
    return {};
}

MacroWords fuseWords() {
    return {{"MERGE", withoutArguments(mergeWithSecondObject)},
            {"ADDTOSELECTED", withoutArguments(addToSelected)}};
}

} // namespace korvane
