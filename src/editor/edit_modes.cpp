#include "editor/edit_modes.h"

#include "editor/editor_state.h"

namespace korvane {

void resetEditModes() {
    editor.addedObjectMode = editor.multipleSelectionMode = false;
    editor.faceSelectionMode = editor.vertexSelectionMode = editor.faceCreationMode = false;
    editor.lightSetMode = editor.lightEditMode = editor.bonesEditMode = false;
    editor.vegetalEditMode = editor.poseVegetalMode = editor.poseAddedMode = false;
    editor.texturePaintingMode = editor.mappingViewShown = false;
    editor.curveMode = editor.stretchMode = 0;
    editor.vertexUndoCounter = 0;
}

} // namespace korvane
