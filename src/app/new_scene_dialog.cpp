#include "app/new_scene_dialog.h"

#include "app/edit_modes.h"
#include "app/editor_windows.h"
#include "app/scene_script.h"
#include "app/texture_strip.h"
#include "dialogs/modal_dialog.h"
#include "platform/window.h"
#include "scene/editor_state.h"
#include "scene/lifecycle.h"

namespace korvane {
namespace {

constexpr int doIt = 1, forget = 2;
constexpr int keepWorldObjects = 1040, keepAddedObjects = 1006, keepVegetals = 1007,
              keepTextures = 1008, keepLights = 1041, keepScript = 1042;

const DialogTemplate newSceneTemplate{
    .title = "New...",
    .groups = {{.caption = "Delete,",
                .controls = {{CONTROL_CHECKBOX, keepWorldObjects, "preserving World Objects"},
                             {CONTROL_CHECKBOX, keepAddedObjects, "preserving World Objects Added"},
                             {CONTROL_CHECKBOX, keepVegetals, "preserving Vegetals"},
                             {CONTROL_CHECKBOX, keepTextures, "preserving Textures"},
                             {CONTROL_CHECKBOX, keepLights, "preserving Lights"},
                             {CONTROL_CHECKBOX, keepScript, "preserving Script Animation"}}}},
    .buttons = {{doIt, "Do"}, {forget, "Forget"}}};

void beginNewScene(const Dialog& dialog) {
    if (!dialog.value(keepScript)) writeAnimationScriptTemplate();
    theScene.shadowsInLightmap = false;
    theScene.treeShadows = 666;
    newScene(theScene, {.resetWorldObjects = !dialog.value(keepWorldObjects),
                        .resetAddedObjects = !dialog.value(keepAddedObjects),
                        .resetLights = !dialog.value(keepLights),
                        .resetVegetals = !dialog.value(keepVegetals),
                        .resetTextures = !dialog.value(keepTextures)});
    editor.lightingComputed = false;
    editor.poseAddedObject = nullptr;
    editor.poseVegetalIndex = -1;
    resetEditModes();
    setMainWindowTitle();
    rebuildTextureThumbnails();
}

} // namespace

void showNewSceneDialog() {
    showModalDialog(newSceneTemplate, [](Dialog& dialog, MessageId message, int control) {
        if (message != WM_COMMAND) return;
        if (control == doIt) beginNewScene(dialog);
        if (control == doIt || control == forget) return dialog.end(control);
        dialog.setValue(control, !dialog.value(control));
    });
}

} // namespace korvane
