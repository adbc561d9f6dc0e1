#include "editor/shown_objects.h"

#include <cstdlib>

#include "core/object_kinds.h"
#include "editor/editor_state.h"
#include "lighting/lit_parts.h"

namespace korvane {
namespace {

bool isOfShownKind(const Object& object) {
    const bool isExterior = // in the lit view, all but rooms count as exteriors
        theScene.lightingShown ? object.attribute != kindInterior
                               : object.attribute == kindExterior;
    return isExterior ? editor.exteriorObjectsVisible : editor.emptyObjectsVisible;
}

// The y axis points down: what lies higher has the smaller y.
bool isCutAway(float low, float high) {
    const auto& [height, selector] = editor.drawLimit;
    return (selector > 0 && low > height) || (selector < 0 && high < height);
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

bool isWorldObjectHidden(int number) {
    const SceneObject& object = *theScene.worldObjects[number];
    if (theScene.lightingShown && isDrawnSkinned(object)) return false;
    const bool setTheLimit = number == std::abs(editor.drawLimit.selector) - 1;
    return !isOfShownKind(object) ||
           (!setTheLimit && isCutAway(object.worldBox[2], object.worldBox[3]));
}

bool isAddedObjectHidden(int number) {
    const int cell = theScene.addedObjects[number]->cellIndex;
    if (!theScene.lightingShown) return !isAddedObjectShown(number);
    return cell >= 0 && cell < theScene.worldObjectCount() && isWorldObjectHidden(cell);
}

bool areSelectionMarksShown() {
    return !editor.animationPlayState || editor.scriptRenderParams.objectInfos;
}

} // namespace korvane
