#include "editing/settle_scene.h"

#include "editing/key_commands.h"
#include "editing/object_attributes.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

void cleanNames(const ObjectList& list, const char* fallback) {
    for (const auto& object : list)
        if (!isObjectName(object->name)) object->name = fallback;
}

// Commands remove objects and leave the selection to us. A number that fits only the other list
// takes the editor there.
void repairCurrentObject() {
    if (editor.vegetalEditMode || currentObject()) return;
    // Who has left the added objects for an empty world wants to create something there.
    const bool staysInWorld = theScene.addedObjects.empty() || editor.worldCreationOverride;
    if (theScene.worldObjects.empty() && staysInWorld) return;
    setAddedObjectMode(!editor.addedObjectMode);
    if (currentObject()) return;
    setAddedObjectMode(!editor.addedObjectMode);
    editor.currentObjectIndex = 0;
}

void leaveBonesWithoutSkeleton() {
    if (!editor.addedObjectMode && currentObject() && !currentObject()->skeleton)
        editor.bonesEditMode = false;
}

} // namespace

void cleanObjectNames() {
    cleanNames(theScene.worldObjects, "OBJ");
    cleanNames(theScene.addedObjects, "ADD");
}

void settleScene() {
    cleanObjectNames();
    if (theScene.lightingShown) editor.wireframeMode = false;
    if (editor.lightingDone != lightingIdle) return; // it works on the objects
    repairCurrentObject();
    if (!editor.animationPlayState) {
        giveKeysToNewObjects();
        turnObjectsByKey();
    }
    leaveBonesWithoutSkeleton();
}

} // namespace korvane
