#include "editing/mode_commands.h"

#include <algorithm>
#include <utility>

#include "core/selection.h"
#include "dialogs/messages.h"
#include "editing/delete_commands.h"
#include "editing/edit_objects.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

void selectFacesAtVertices(Object& object) {
    for (Face& face : object.faces)
        face.group = std::ranges::any_of(
            face.indices, [&](uint32_t vertex) { return object.vertices[vertex].selectMark; });
}

void selectVerticesOfFaces(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.selectMark = 0;
    for (const Face& face : object.faces)
        if (isSelected(face))
            for (const uint32_t vertex : face.indices) object.vertices[vertex].selectMark = 1;
}

// The restriction is one of faces or of vertices, and means nothing to the other.
Result<void> toggleMeshSelection(EditMode mode, EditMode other, void (*convert)(Object&)) {
    if (auto done = toggleMode(mode); !done) return done;
    if (isOn(other) && currentObject()) convert(*currentObject());
    switchMode(other, false);
    editor.editToolOption = false;
    editor.vertexUndoCounter = 0;
    return {};
}

} // namespace

Result<void> toggleMode(EditMode mode) {
    if (!canToggle(mode)) return notDone();
    switchMode(mode, !isOn(mode));
    return {};
}

Result<void> toggleFaceSelection() {
    return toggleMeshSelection(EditMode::faceSelection, EditMode::vertexSelection,
                               selectFacesAtVertices);
}

Result<void> toggleVertexSelection() {
    return toggleMeshSelection(EditMode::vertexSelection, EditMode::faceSelection,
                               selectVerticesOfFaces);
}

Result<void> toggleFaceCreation() {
    if (auto done = toggleMode(EditMode::faceCreation); !done) return done;
    if (editor.faceCreationMode)
        showViewMessage("Click three vertices of the red or the green object.");
    else if (currentObject())
        for (Face& face : currentObject()->faces) face.tag = face.group = 0;
    return {};
}

Result<void> toggleMultipleSelection() {
    if (auto done = toggleMode(EditMode::multipleSelection); !done) return done;
    deselectAllObjects();
    return {};
}

Result<void> toggleAddedObjectMode() {
    if (!canToggle(EditMode::addedObjects)) return notDone();
    if (editor.addedObjectMode) {
        setAddedObjectMode(false);
        editor.worldCreationOverride = true;
        return {};
    }
    if (theScene.addedObjects.empty()) return notDone();
    setAddedObjectMode(true);
    int& current = editor.currentObjectIndex;
    const SceneObject* namesake = currentObject();
    current = namesake ? std::max(findNearestObjectToPoint(namesake->position, current), 0) : 0;
    editor.secondObjectIndex = current;
    return {};
}

Result<void> toggleVegetalEditing() {
    if (editor.vegetalEditMode) {
        setVegetalEditMode(false);
        return {};
    }
    if (!canToggle(EditMode::vegetals) || theScene.vegetals.empty()) return notDone();
    setVegetalEditMode(true);
    const int made = std::exchange(editor.newVegetal, -1);
    editor.currentObjectIndex =
        made >= 0 ? made : std::max(findNearestVegetal(editor.cameraTarget), 0);
    clampObjectIndexes();
    return {};
}

Result<void> toggleBonesEditing() {
    const SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!editor.bonesEditMode && !(object && object->skeleton)) return notDone();
    return toggleMode(EditMode::bones);
}

Result<void> toggleLightPosing() {
    if (!editor.lightSetMode && theScene.worldObjects.empty()) return nothingToDo();
    return toggleMode(EditMode::lightPosing);
}

Result<void> toggleVegetalPosing() {
    if (!editor.poseVegetalMode && editor.poseVegetalIndex < 0) return notDone();
    setVegetalEditMode(false);
    return toggleMode(EditMode::vegetalPosing);
}

Result<void> toggleAddedPosing() {
    if (!editor.poseAddedMode && !editor.poseAddedObject) return nothingToDo();
    if (!editor.addedObjectMode) return toggleMode(EditMode::addedPosing);
    setAddedObjectMode(false);
    return {};
}

Result<void> toggleTexturePainting() {
    if (editor.texturePaintingMode) {
        leavePaintingMode();
        return {};
    }
    return toggleMode(EditMode::painting);
}

Result<void> toggleMappingView() {
    if (auto done = toggleMode(EditMode::mapping); !done) return done;
    SceneObject* object = currentObject();
    if (!editor.mappingViewShown || !object) return {};
    selectVerticesOfFaces(*object);
    if (std::ranges::none_of(object->faces, isSelected))
        remark("No face is selected. Leave this mode, press \"Select and edit faces.\" and click "
               "some.");
    return {};
}

} // namespace korvane
