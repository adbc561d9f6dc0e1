#include "editing/object_kind_commands.h"

#include "core/flip.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {

bool setKindKeepingLook(SceneObject& object, WorldKind kind) {
    if (object.attribute == kind) return false;
    changeMesh(object);
    if (object.attribute == kindInterior || kind == kindInterior) flipObjectFaces(object, true);
    object.attribute = kind;
    return true;
}

void tellOfKind(const SceneObject& object) {
    remark("The kind of " + describe(object) + " is " +
           (object.attribute == kindInterior ? "\"Empty\"" : "\"Exterior\"") + " now.");
}

Result<void> checkKindFits(const SceneObject& object, uint32_t kind) {
    if (!object.hasBones() || kind == kindExterior) return {};
    return refused("An object with bones stays Exterior.");
}

Result<void> setWorldKind(WorldKind kind) {
    const auto objects = objectsToEdit();
    if (editor.addedObjectMode || objects.empty()) return notDone();
    return editEach(objects, [kind](SceneObject& object) {
        Result<void> fits = checkKindFits(object, kind);
        if (fits && (!editor.multipleSelectionMode || !isMetaball(object)))
            setKindKeepingLook(object, kind);
        return fits;
    });
}

Result<void> setAllExterior() {
    if (theScene.worldObjects.empty()) return notDone();
    for (const auto& object : theScene.worldObjects)
        if (!isMetaball(*object)) setKindKeepingLook(*object, kindExterior);
    return {};
}

Result<std::vector<SceneObject*>> addedObjectsToSet() {
    if (theScene.addedObjects.empty())
        return nothingToDo(
            "There are no added objects yet: \"Convert to added\" makes one of a world object.");
    if (!editor.addedObjectMode)
        return nothingToDo("First press \"Additionnal object edition mode.\" in the toolbar.");
    std::vector<SceneObject*> objects;
    for (const auto& object : theScene.addedObjects)
        if ((object->selected || !editor.multipleSelectionMode) && !isTagObject(*object))
            objects.push_back(object.get());
    return objects;
}

Result<void> setAddedKinds(AddedKind kind) {
    const auto objects = addedObjectsToSet();
    if (!objects) return objects.refusal();
    for (SceneObject* object : *objects)
        if (object->attribute != kind) changeMesh(*object).attribute = kind;
    return {};
}

void setShape(SceneObject& object, uint8_t shape) {
    if (object.propKind != shape) changeMesh(object).propKind = shape;
}

Result<void> setAddedShapes(PropKind shape) {
    const auto objects = addedObjectsToSet();
    if (!objects) return objects.refusal();
    for (SceneObject* object : *objects) setShape(*object, shape);
    return {};
}

MacroWords objectKindWords() { return {{"ALLEXTERIOR", withoutArguments(setAllExterior)}}; }

} // namespace korvane
