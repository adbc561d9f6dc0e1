#include "app/texture_commands.h"

#include <algorithm>

#include "app/dialogs/mapper_painting_dialog.h"
#include "app/dialogs/textures_dialog.h"
#include "app/plugin_modules.h"
#include "core/selection.h"
#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editing/mode_commands.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

// Never refused: that would also take back an object that was made in the dialog.
Result<void> chooseFor(TextureReach reach) {
    const auto choice = askTextureChoice();
    if (!choice) return {};
    static_cast<void>(applyTextureChoice(*choice, reach));
    if (theScene.lightingShown && !editor.addedObjectMode) remark(litViewWaits);
    return {};
}

} // namespace

Result<void> chooseTexture() {
    if (editor.multipleSelectionMode) return chooseFor(TextureReach::severalObjects);
    const SceneObject* object = currentObject();
    if (!object) return notDone();
    return chooseFor(isAnyFaceSelected(*object) ? TextureReach::taggedFaces
                                                : TextureReach::wholeObjects);
}

Result<void> chooseWorldTexture() {
    if (editor.addedObjectMode || !currentObject()) return notDone();
    return chooseFor(TextureReach::severalObjects);
}

Result<void> chooseFacesTexture() {
    return currentObject() ? chooseFor(TextureReach::taggedFaces) : notDone();
}

Result<void> chooseGroundTexture() { return chooseFor(TextureReach::groundFaces); }

void openTextureModifier() {
    showTextureModifier({[](const std::string& name) { return findModuleByName(name) != nullptr; },
                         [](const std::string& name, int slot) {
                             runPluginModule(*findModuleByName(name), slot);
                         }});
}

Result<void> askAndTogglePainting() {
    const SceneObject* object = currentObject();
    const bool begins = !editor.texturePaintingMode && canToggle(EditMode::painting);
    if (begins && object && !object->paintedMapping) {
        if (editor.animationPlayState) { // the setup gives the object a new mesh
            showAnimationBusyMessage();
            return notDone();
        }
        const auto setup = askPaintingSetup();
        if (!setup) return notDone();
        if (auto prepared = prepareForPainting(*setup); !prepared) return prepared;
    }
    return toggleTexturePainting();
}

} // namespace korvane
