#include "editing/mode_commands.h"

#include <algorithm>

#include "dialogs/messages.h"
#include "editing/delete_commands.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/spray_colour.h"

namespace korvane {
namespace {

Result<void> toggleUnlessLocked(bool& mode) {
    if (!mode && editor.exclusiveModeLock()) return notDone();
    mode = !mode;
    return {};
}

void selectFacesAtVertices(Object& object) {
    for (Face& face : object.faces)
        face.group = std::ranges::any_of(
            face.indices, [&](uint32_t vertex) { return object.vertices[vertex].selectMark; });
}

void selectVerticesOfFaces(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.selectMark = 0;
    for (const Face& face : object.faces)
        if (face.group)
            for (const uint32_t vertex : face.indices) object.vertices[vertex].selectMark = 1;
}

// The restriction is one of faces or of vertices, and means nothing to the other.
Result<void> toggleMeshSelection(bool& mode, bool& other, void (*convert)(Object&)) {
    if (!mode && editor.faceCreationMode) return notDone();
    if (auto done = toggleUnlessLocked(mode); !done) return done;
    if (other && currentObject()) convert(*currentObject());
    other = editor.editToolOption = false;
    editor.vertexUndoCounter = 0;
    return {};
}

void leaveVegetalEditing() {
    editor.vegetalEditMode = editor.addedObjectMode = false;
    if (!currentObject()) editor.currentObjectIndex = editor.secondObjectIndex = 0;
    clampObjectIndexes();
}

} // namespace

Result<void> toggleFaceSelection() {
    return toggleMeshSelection(editor.faceSelectionMode, editor.vertexSelectionMode,
                               selectFacesAtVertices);
}

Result<void> toggleVertexSelection() {
    return toggleMeshSelection(editor.vertexSelectionMode, editor.faceSelectionMode,
                               selectVerticesOfFaces);
}

Result<void> toggleFaceCreation() {
    if (!editor.faceCreationMode && (editor.faceSelectionMode || editor.vertexSelectionMode))
        return notDone();
    if (auto done = toggleUnlessLocked(editor.faceCreationMode); !done) return done;
    if (!editor.faceCreationMode && currentObject())
        for (Face& face : currentObject()->faces) face.tag = face.group = 0;
    editor.editToolDrawFlag.reset();
    editor.faceCreationPickCount = 0;
    return {};
}

Result<void> toggleMultipleSelection() {
    if (auto done = toggleUnlessLocked(editor.multipleSelectionMode); !done) return done;
    deselectAllObjects();
    return {};
}

Result<void> toggleAddedObjectMode() {
    if (editor.multipleSelectionMode || editor.vegetalEditMode) return notDone();
    if (editor.addedObjectMode) {
        setAddedObjectMode(false);
        editor.worldModeReturned = editor.worldCreationOverride = true;
        return {};
    }
    if (editor.exclusiveModeLock() || theScene.addedObjects.empty()) return notDone();
    setAddedObjectMode(true);
    int& current = editor.currentObjectIndex;
    const SceneObject* namesake = currentObject();
    current = namesake ? std::max(findNearestObjectToPoint(namesake->position, current), 0) : 0;
    editor.secondObjectIndex = current;
    return {};
}

Result<void> toggleVegetalEditing() {
    if (editor.vegetalEditMode) {
        leaveVegetalEditing();
        return {};
    }
    if (editor.exclusiveModeLock() || theScene.vegetals.empty()) return notDone();
    editor.vegetalEditMode = true;
    editor.currentObjectIndex = std::max(findNearestVegetal(editor.cameraTarget), 0);
    clampObjectIndexes();
    return {};
}

Result<void> toggleLightEditing() { return toggleUnlessLocked(editor.lightEditMode); }

Result<void> toggleBonesEditing() {
    const SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    const bool possible = object && object->skeleton && !editor.multipleSelectionMode;
    if (!possible && !editor.bonesEditMode) return notDone();
    editor.bonesEditMode = !editor.bonesEditMode;
    return {};
}

Result<void> toggleLightPosing() {
    if (!editor.lightSetMode && theScene.worldObjects.empty()) return nothingToDo();
    return toggleUnlessLocked(editor.lightSetMode);
}

Result<void> toggleVegetalPosing() {
    if (!editor.poseVegetalMode && editor.poseVegetalIndex < 0) return notDone();
    if (editor.vegetalEditMode) leaveVegetalEditing();
    editor.poseVegetalMode = !editor.poseVegetalMode;
    return {};
}

Result<void> toggleAddedPosing() {
    if (!editor.poseAddedMode && !editor.poseAddedObject) return nothingToDo();
    if (editor.addedObjectMode)
        setAddedObjectMode(false);
    else
        editor.poseAddedMode = !editor.poseAddedMode;
    return {};
}

Result<void> toggleTexturePainting() {
    if (editor.texturePaintingMode) {
        leavePaintingMode();
        return {};
    }
    sprayChoice = {};
    return toggleUnlessLocked(editor.texturePaintingMode);
}

Result<void> toggleMappingView() {
    if (auto done = toggleUnlessLocked(editor.mappingViewShown); !done) return done;
    if (editor.mappingViewShown && currentObject()) selectVerticesOfFaces(*currentObject());
    return {};
}

} // namespace korvane
