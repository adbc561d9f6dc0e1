#include "editing/delete_commands.h"

#include <algorithm>
#include <cmath>

#include "editing/edit_objects.h"
#include "editing/joins.h"
#include "editing/journal.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

template <class PositionOf>
int findNearest(Vec3 point, size_t count, int skipped, PositionOf positionOf) {
    int nearest = -1;
    float least = INFINITY;
    for (int i = 0; i < int(count); ++i) {
        const Vec3 way = positionOf(i) - point;
        if (i == skipped || !(dotVec3(way, way) < least)) continue;
        least = dotVec3(way, way);
        nearest = i;
    }
    return nearest;
}

Result<void> deleteSelectedLight() {
    if (!currentLight()) return notDone();
    removeLight(editor.currentLightIndex);
    return {};
}

Result<void> deleteSelectedVegetal() {
    const int number = editor.currentObjectIndex;
    if (number < 0 || number >= int(theScene.vegetals.size())) return notDone();
    const Vec3 position = theScene.vegetals[number].position;
    removeVegetal(number);
    if (theScene.vegetals.empty())
        setVegetalEditMode(false);
    else
        editor.currentObjectIndex = findNearestVegetal(position);
    return {};
}

// The numbers of the selection stay, so that the object which moves into the gap takes over.
Result<void> deleteSelectedObjects() {
    if (objectsToEdit().empty()) return notDone();
    ObjectList& list = editedObjects();
    int current = editor.currentObjectIndex;
    const int second = editor.secondObjectIndex;

    if (!editor.addedObjectMode) {
        joinCopiesInTheirPlace(objectsToEdit());
        tellWhatStaysOpen(objectsToEdit());
    }
    if (editor.multipleSelectionMode) {
        removeFromScene(inOrderOfRemoval(list, isSelectedObject));
        editor.multipleSelectionMode = false;
    } else {
        SceneObject& object = *currentObject();
        const int nearest = findNearestObjectToPoint(object.position, current);
        removeFromScene(object);
        current = editor.addedObjectMode && nearest >= int(list.size()) ? 0 : nearest;
    }
    editor.currentObjectIndex = std::max(current, 0);
    editor.secondObjectIndex = second;
    if (list.empty()) setAddedObjectMode(false);
    recordMacroText("DELETE");
    return {};
}

} // namespace

Result<void> deleteSelection() {
    Result<void> done = editor.lightEditMode     ? deleteSelectedLight()
                        : editor.vegetalEditMode ? deleteSelectedVegetal()
                                                 : deleteSelectedObjects();
    if (done) clampObjectIndexes();
    return done;
}

int findNearestObjectToPoint(Vec3 point, int skippedAddedObject) {
    const ObjectList& list = editedObjects();
    return findNearest(point, list.size(), editor.addedObjectMode ? skippedAddedObject : -1,
                       [&](int i) { return list[i]->position; });
}

int findNearestVegetal(Vec3 point) {
    return findNearest(point, theScene.vegetals.size(), -1,
                       [](int i) { return theScene.vegetals[i].position; });
}

MacroWords deleteWords() { return {{"DELETE", withoutArguments(deleteSelection)}}; }

} // namespace korvane
