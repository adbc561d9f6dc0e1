#include "app/new_scene.h"

#include "app/backup.h"
#include "app/dialogs/new_scene_dialog.h"
#include "app/editor_windows.h"
#include "app/scene_script.h"
#include "app/texture_strip.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "lighting/lit_scene.h"
#include "platform/heap.h"
#include "player/animation_script.h"
#include "scene/lifecycle.h"

namespace korvane {

namespace {

// All settings begin afresh; lamps that are kept keep the sun and the unit of their reach.
void beginWithNewSettings(Scene& scene, const NewSceneParts& parts) {
    setDisplacementMapping(scene, false);
    setScenePrecision(scene, false);
    const SceneSettings old = scene;
    scene.settings() = {};
    if (parts.resetLights) return;
    scene.dayLightColor = old.dayLightColor;
    scene.dayLightDirection = old.dayLightDirection;
    scene.lightRadius = old.lightRadius;
}

} // namespace

void beginNewScene() {
    const auto choice = askForNewScene();
    if (!choice) return;
    freeAnimationScript(); // ends a play, whose scene is not the user's
    if (!keepUnsavedWork()) return;
    discardAnimationKeys();
    if (choice->resetScript) writeAnimationScriptTemplate();
    if (choice->parts.resetWorldObjects) theScene.sceneComment.clear();
    changeSettings([&](Scene& scene) { beginWithNewSettings(scene, choice->parts); });
    editor.exactBooleans = false;
    emptyOpenScene(choice->parts);
    if (theScene.worldObjects.empty() && theScene.addedObjects.empty() && theScene.vegetals.empty())
        static_cast<ViewCamera&>(editor) = {}; // it may have stood close to what is gone
    editor.poseAddedObject = nullptr;
    editor.poseVegetalIndex = -1;
    resetEditModes();
    freeUndoSlots();
    replaceJournal("");
    setMainWindowTitle();
    rebuildTextureThumbnails();
    noteSceneIsSaved(); // what was preserved is in a file or in the backup
    returnFreedMemory();
}

} // namespace korvane
