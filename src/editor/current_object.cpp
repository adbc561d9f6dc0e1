#include "editor/current_object.h"

#include <algorithm>

#include "editor/editor_state.h"
#include "modelling/purify.h"

namespace korvane {

ObjectList& editedObjects() {
    return editor.addedObjectMode ? theScene.addedObjects : theScene.worldObjects;
}

SceneObject* currentObject() {
    return editor.vegetalEditMode ? nullptr
                                  : findObject(editedObjects(), editor.currentObjectIndex);
}

SceneObject* secondObject() {
    return editor.vegetalEditMode ? nullptr : findObject(editedObjects(), editor.secondObjectIndex);
}

int selectableCount() {
    return int(editor.vegetalEditMode ? theScene.vegetals.size() : editedObjects().size());
}

void clampObjectIndexes() {
    const int count = selectableCount();
    editor.currentObjectIndex = std::min(editor.currentObjectIndex, count - 1);
    editor.secondObjectIndex = std::min(editor.secondObjectIndex, count - 1);
}

SceneObject* clearObjectVertexFaceMarks(int number) {
    SceneObject* object = findObject(editedObjects(), number);
    if (object) clearSelectionAndMarks(*object);
    return object;
}

} // namespace korvane
