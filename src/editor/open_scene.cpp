#include "editor/open_scene.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "editor/spray_colour.h"
#include "editor/tool_state.h"
#include "editor/undone_plant.h"

namespace korvane {
namespace {

// The world object that has set the limit of drawing, or -1.
int limitingObject() { return std::abs(editor.drawLimit.selector) - 1; }

void setLimitingObject(int number) {
    int& selector = editor.drawLimit.selector;
    selector = (selector > 0 ? 1 : -1) * (number + 1);
}

} // namespace

void forgetPicks() {
    editor.pickedBoneId = editor.boneLinkCursor = -1;
    editor.boneLinkRequest = BoneLinkRequest::none;
    ++toolInterruptions;
}

ObjectRemoval removeFromOpenScene(ObjectList& list, const std::vector<SceneObject*>& objects) {
    ObjectRemoval removal = removeObjects(theScene, list, objects);
    forgetPicks();
    if (&list == &theScene.worldObjects) setLimitingObject(removal.numberAfter(limitingObject()));
    return removal;
}

void returnToOpenScene(ObjectList& list, ObjectRemoval removal) {
    const bool ofWorld = &list == &theScene.worldObjects;
    const std::vector<int>& numbers = removal.newNumbers;
    if (ofWorld && findObject(list, limitingObject()))
        setLimitingObject(int(std::ranges::find(numbers, limitingObject()) - numbers.begin()));
    returnObjects(theScene, list, std::move(removal));
    if (ofWorld) forgetLighting();
}

void dropLastOfOpenScene(ObjectList& list) {
    dropLastObject(theScene, list);
    forgetPicks();
    if (&list == &theScene.worldObjects && !findObject(list, limitingObject()))
        setLimitingObject(-1);
}

void forgetLighting() {
    theScene.lightingShown = theScene.lightingComputed = false;
    for (const auto& object : theScene.worldObjects) object->links.clear();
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
    if (parts.resetWorldObjects) editor.drawLimit.selector = editor.currentBoneKey = 0;
    if (parts.resetLights) editor.currentLightIndex = -1;
    undonePlant.reset();
    editor.newVegetal = -1;
}

void startEditor() {
    resetEditorState();
    sprayChoice = {};
    startWorld();
}

void endEditor() {
    dropPaintHistory();
    resetEditorState(); // its objects go before the devices
    endWorld();
}

} // namespace korvane
