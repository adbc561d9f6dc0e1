#include "editor/open_scene.h"

#include <cstdlib>

#include "editor/editor_state.h"

namespace korvane {
namespace {

// What the mouse tools found lies on objects that may be gone now.
void forgetPicks() {
    editor.pickedBoneId = -1;
    editor.editToolDrawFlag = -1;
    editor.faceCreationPickCount = 0;
}

} // namespace

std::unique_ptr<SceneObject> removeFromOpenScene(ObjectList& list, int number) {
    auto removed = removeObject(theScene, list, number);
    if (!removed) return nullptr;
    forgetPicks();
    int& selector = editor.drawLimit.selector;
    if (&list == &theScene.worldObjects && selector != 0) {
        const int kept =
            numberAfterRemoval(std::abs(selector) - 1, number, theScene.worldObjectCount());
        selector = (selector > 0 ? 1 : -1) * (kept + 1);
    }
    return removed;
}

void emptyOpenScene(const NewSceneParts& parts) {
    resetScene(theScene, parts);
    forgetSceneParts(parts);
}

void forgetSceneParts(const NewSceneParts& parts) {
    forgetPicks();
    editor.currentObjectIndex = editor.secondObjectIndex = -1;
    editor.faceSelectionMode = editor.lightSetMode = false;
    if (parts.resetWorldObjects) editor.drawLimit.selector = 0;
    if (parts.resetLights) editor.currentLightIndex = -1;
}

void startEditor() {
    resetEditorState();
    startWorld();
}

void endEditor() {
    resetEditorState(); // its objects go before the devices
    endWorld();
}

} // namespace korvane
