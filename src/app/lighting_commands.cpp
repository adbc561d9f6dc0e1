#include "app/lighting_commands.h"

#include "app/ants.h"
#include "app/dialogs/lighting_dialogs.h"
#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"
#include "lighting/lit_parts.h"
#include "lighting/lit_scene.h"
#include "modelling/purify.h"
#include "platform/heap.h"

namespace korvane {
namespace {

SharedLighting lightingByAnts() {
    AntLink* ants = runningAnts();
    if (!ants) return {};
    return {[ants](const SplitTasks& tasks) { ants->share(tasks); },
            [ants] { return ants->distributionText(); }};
}

void leaveLitView() {
    theScene.lightingShown = false;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) clearFaceTags(*object);
    flagAllObjectsChanged(theScene);
}

} // namespace

Result<void> toggleLighting() {
    if (editor.animationPlayState) return notDone();
    if (theScene.lightingShown) {
        leaveLitView();
    } else {
        showLightingDialog(lightingByAnts());
        // Its threads leave gaps in the heap, and more of them with every run.
        returnFreedMemory();
    }
    return {};
}

Result<void> relightCurrentObject() {
    if (!theScene.lightingShown || editor.animationPlayState) return notDone();
    const SceneObject* object = findObject(theScene.worldObjects, editor.currentObjectIndex);
    if (editor.addedObjectMode || editor.vegetalEditMode || !object || !isLightable(*object))
        return nothingToDo();
    showSingleObjectLightingDialog(editor.currentObjectIndex);
    return {};
}

void toggleDisplacementMapping() {
    changeSettings([](Scene& scene) { setDisplacementMapping(scene, !scene.displacementMapping); });
}

} // namespace korvane
