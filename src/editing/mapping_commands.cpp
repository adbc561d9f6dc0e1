#include "editing/mapping_commands.h"

#include "core/object_kinds.h"
#include "editing/edit_meshes.h"
#include "editing/journal.h"
#include "editor/editor_state.h"
#include "modelling/mapping_projection.h"

namespace korvane {
namespace {

Result<void> autoMap(const std::vector<SceneObject*>& objects, const AutomaticMapping& options) {
    return changeMeshes(objects, [&](Object& object) { applyAutomaticMapping(object, options); });
}

} // namespace

Result<void> mapObjects(void (*mapper)(Object&)) { return changeMeshes(objectsToEdit(), mapper); }

Result<void> mapObjectsAsSeen(void (*mapper)(Object&, SeenSide)) {
    return changeMeshes(objectsToEdit(), [mapper](Object& object) {
        const bool front = isSeenFromFront(object, editor.addedObjectMode);
        mapper(object, front ? SeenSide::front : SeenSide::back);
    });
}

Result<void> mapAutomatically() {
    if (editor.addedObjectMode && editor.multipleSelectionMode) return notDone();
    recordTaggedFaces();
    return autoMap(objectsToEdit(), {.obeysSelection = !editor.addedObjectMode});
}

// Slopes count as floor here, so that a landscape of many objects gets one texture without seams.
Result<void> autoMapAllWorldObjects() {
    return autoMap(allObjectsOf(theScene.worldObjects),
                   {.levelFrom = 0.7f, .obeysSelection = false});
}

Result<void> projectMapping() {
    SceneObject *target = currentObject(), *source = secondObject();
    if (!target || !source || target == source) return notDone();
    projectMappingOntoObject(changeMesh(*target), *source);
    return {};
}

MacroWords mappingWords() {
    return {{"MAPPER THIS", withoutArguments(mapAutomatically)},
            {"MAPPER ALL", withoutArguments(autoMapAllWorldObjects)}};
}

} // namespace korvane
