#include "editor/open_scene.h"

#include <cstdlib>

#include "editor/editor_state.h"
#include "editor/paint_history.h"

namespace korvane {

void forgetPicks() {
    editor.pickedBoneId = editor.boneLinkCursor = -1;
    editor.boneLinkRequest = BoneLinkRequest::none;
    editor.editToolDrawFlag.reset();
    editor.faceCreationPickCount = 0;
}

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

void returnToOpenScene(ObjectList& list, int number, std::unique_ptr<SceneObject> object) {
    const int last = static_cast<int>(list.size());
    list.push_back(std::move(object));
    std::swap(list[number], list[last]);
    if (&list != &theScene.worldObjects) return;
    for (auto& added : theScene.addedObjects)
        if (added->cellIndex == number) added->cellIndex = last;
    for (auto& world : list) world->links.clear(); // the lighting finds them anew
    int& selector = editor.drawLimit.selector;
    if (std::abs(selector) - 1 == number) selector = (selector > 0 ? 1 : -1) * (last + 1);
}

void emptyOpenScene(const NewSceneParts& parts) {
    settlePaintedTextures();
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
    dropPaintHistory();
    resetEditorState(); // its objects go before the devices
    endWorld();
}

} // namespace korvane
