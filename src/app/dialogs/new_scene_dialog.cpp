#include "app/dialogs/new_scene_dialog.h"

#include "dialogs/modal_dialog.h"
#include "platform/window.h"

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

NewSceneChoice choiceOf(const Dialog& dialog) {
    return {.parts = {.resetWorldObjects = !dialog.value(keepWorldObjects),
                      .resetAddedObjects = !dialog.value(keepAddedObjects),
                      .resetLights = !dialog.value(keepLights),
                      .resetVegetals = !dialog.value(keepVegetals),
                      .resetTextures = !dialog.value(keepTextures)},
            .resetScript = !dialog.value(keepScript)};
}

} // namespace

std::optional<NewSceneChoice> askForNewScene() {
    std::optional<NewSceneChoice> choice;
    showModalDialog(newSceneTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message != WM_COMMAND) return;
        if (control == doIt) choice = choiceOf(dialog);
        if (control == doIt || control == forget) dialog.end(control);
    });
    return choice;
}

} // namespace korvane
