#include "editor/edit_modes.h"

#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"

namespace korvane {
namespace {

unsigned endedDrags = 0;

} // namespace

void resetEditModes() {
    editor.addedObjectMode = editor.multipleSelectionMode = false;
    editor.faceSelectionMode = editor.vertexSelectionMode = editor.faceCreationMode = false;
    editor.lightSetMode = editor.lightEditMode = editor.bonesEditMode = false;
    editor.vegetalEditMode = editor.poseVegetalMode = editor.poseAddedMode = false;
    leavePaintingMode();
    editor.mappingViewShown = false;
    editor.curveMode = editor.stretchMode = 0;
    editor.vertexUndoCounter = 0;
}

void leavePaintingMode() {
    editor.texturePaintingMode = false;
    settlePaintedTextures();
}

void setAddedObjectMode(bool on) {
    if (editor.addedObjectMode == on) return;
    editor.addedObjectMode = on;
    if (on) {
        editor.worldModeReturned = editor.worldCreationOverride = false;
        editor.savedWorldCurrentIndex = editor.currentObjectIndex;
        editor.savedWorldSecondIndex = editor.secondObjectIndex;
    } else {
        editor.currentObjectIndex = editor.savedWorldCurrentIndex;
        editor.secondObjectIndex = editor.savedWorldSecondIndex;
        clampObjectIndexes();
    }
}

void deselectAllObjects() {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) object->selected = false;
}

unsigned countEndedDrags() { return endedDrags; }

void endDrags() {
    ++endedDrags;
    if (editor.selectionRectState.pressed) editor.mouseButtonState = false;
    if (editor.selectionRectState.rightPressed) editor.viewMouseMode = false;
    editor.selectionRectState = {};
    editor.rubberBand = RubberBand::none;
    editor.freeRotationActive = editor.textureDragActive = false;
    editor.translationMappingMode = editor.rotationMappingMode = false;
    editor.editToolDrawFlag.reset();
    editor.faceCreationPickCount = 0;
    editor.paintRequested = true;
}

} // namespace korvane
