#include "editing/object_marks.h"

#include "editor/current_object.h"
#include "modelling/purify.h"

namespace korvane {

void clearFaceMarks(Object& object) {
    clearFaceTags(object);
    for (Face& face : object.faces) face.selectMark = 0;
}

SceneObject* clearObjectVertexFaceMarks(int number) {
    SceneObject* object = findObject(editedObjects(), number);
    if (object) clearSelectionAndMarks(*object);
    return object;
}

} // namespace korvane
