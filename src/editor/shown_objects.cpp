#include "editor/shown_objects.h"

#include <cstdlib>

#include "core/object_kinds.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

bool isOfShownKind(const Object& object) {
    return object.attribute == kindExterior ? editor.exteriorObjectsVisible
                                            : editor.emptyObjectsVisible;
}

// The y axis points down: what lies higher has the smaller y.
bool isCutAway(float low, float high) {
    const auto& [height, selector] = editor.drawLimit;
    return (selector > 0 && low > height) || (selector < 0 && high < height);
}

bool isWorldObjectHidden(int number) {
    const SceneObject& object = *theScene.worldObjects[number];
    const bool setTheLimit = number == std::abs(editor.drawLimit.selector) - 1;
    return !isOfShownKind(object) ||
           (!setTheLimit && isCutAway(object.worldBox[2], object.worldBox[3]));
}

} // namespace

bool isWorldObjectShown(int number) {
    const bool isDeformable = theScene.worldObjects[number]->attribute == kindDeformable;
    return !isWorldObjectHidden(number) && (!isDeformable || theScene.lightingShown);
}

bool isAddedObjectShown(int number) {
    const float y = theScene.addedObjects[number]->position.y;
    return !isCutAway(y, y);
}

std::vector<bool> hiddenObjects() {
    std::vector<bool> hidden;
    for (int i = 0; i < theScene.worldObjectCount(); ++i) hidden.push_back(isWorldObjectHidden(i));
    for (int i = 0; i < theScene.addedObjectCount(); ++i) hidden.push_back(!isAddedObjectShown(i));
    return hidden;
}

bool areSelectionMarksShown() {
    return !editor.animationPlayState || editor.scriptRenderParams.objectInfos;
}

} // namespace korvane
