#include "editor/current_object.h"

#include "editor/editor_state.h"

namespace korvane {

ObjectList& editedObjects() {
    return editor.addedObjectMode ? theScene.addedObjects : theScene.worldObjects;
}

SceneObject* currentObject() { return findObject(editedObjects(), editor.currentObjectIndex); }
SceneObject* secondObject() { return findObject(editedObjects(), editor.secondObjectIndex); }

} // namespace korvane
