#include "editing/tools/view_edit_tool.h"

#include <algorithm>
#include <utility>

#include "editing/object_bones.h"
#include "editing/tools/bone_picking.h"
#include "editing/tools/deformation.h"
#include "editing/tools/face_creation.h"
#include "editing/tools/free_rotation.h"
#include "editing/tools/lasso.h"
#include "editing/tools/mapping_drags.h"
#include "editing/tools/mapping_editor.h"
#include "editing/tools/overlay_windows.h"
#include "editing/tools/pick_object.h"
#include "editing/tools/posing.h"
#include "editing/tools/selection_tools.h"
#include "editing/tools/spray.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"

namespace korvane {
namespace {

template <EditMode mode>
bool in() {
    return isOn(mode);
}
bool always() { return true; }

struct ClickTool {
    bool (*isOn)();
    void (*run)();
};

void selectBoneOrObject() {
    editor.pickedBoneId = pickJointUnderCursor();
    if (editor.pickedBoneId < 0) selectObjectUnderCursor();
}

// The first that is on takes the click.
constexpr ClickTool clickTools[] = {
    {in<EditMode::lights>, [] { editor.currentLightIndex = pickLightUnderCursor(); }},
    {in<EditMode::lightPosing>, poseLightAtPickedFace},
    {in<EditMode::vegetalPosing>, poseVegetalUnderCursor},
    {in<EditMode::addedPosing>, poseAddedUnderCursor},
    {in<EditMode::vegetals>, selectVegetalUnderCursor},
    {in<EditMode::faceSelection>, selectFacesUnderCursor},
    {always, selectBoneOrObject},
};

void orbitOrClick(const PointerTurn& pointer) {
    if (wantsFaceBand(pointer)) return runFaceBand(pointer);
    orbitByDrag(pointer, pointer.left);
    if (!isLetGo(pointer.left)) return;
    if (pointer.left == Gesture::click)
        std::ranges::find_if(clickTools, [](const ClickTool& tool) { return tool.isOn(); })->run();
    editor.paintRequested = true;
}

void orbitByRightDrag(const PointerTurn& pointer) { orbitByDrag(pointer, pointer.right); }

struct MouseTool {
    bool (*isOn)();
    void (*run)(const PointerTurn&);
    void (*draw)(RenderDevice&) = nullptr; // over the objects
};

// The first that is on owns the mouse.
constexpr MouseTool mouseTools[] = {
    {[] { return editor.animationPlayState; }, orbitByRightDrag},
    {[] { return lasso.lassoState != LassoState::off; }, runLasso},
    {isMappingDragged, runMappingDrag},
    {in<EditMode::curve>, runDeformation},
    {in<EditMode::stretch>, runDeformation},
    {isFreeRotationActive, runFreeRotation},
    {[] { return editor.faceCreationMode && !editor.addedObjectMode; }, runFaceCreation,
     drawFaceCreation},
    {in<EditMode::multipleSelection>, runMultipleSelection},
    {in<EditMode::mapping>, runMappingEditor},
    {in<EditMode::painting>, runSprayTool},
    {in<EditMode::vertexSelection>, runVertexSelection},
    {always, orbitOrClick},
};

const MouseTool& currentTool() {
    return *std::ranges::find_if(mouseTools, [](const MouseTool& tool) { return tool.isOn(); });
}

// What was begun on one object is not finished on another.
void followObjects() {
    const auto before = std::exchange(editor.toolObjects, {currentObject(), secondObject()});
    if (before == editor.toolObjects) return;
    if (before[0] != currentObject()) {
        editor.editToolOption = false;
        editor.pickedBoneId = editor.boneLinkCursor = -1;
    }
    endDrags();
}

// The button that was pressed on a thumbnail is let go.
void dropTexture() {
    editor.textureDragActive = false;
    if (editor.cursorArea == areaView && !editor.animationPlayState) dropTextureUnderCursor();
}

} // namespace

void runViewEditTool() {
    followObjects();
    const PointerTurn pointer = readPointer();
    if (pressOverlayWindow(pointer) || !editor.interactionsEnabled) return;
    if (applyBoneLinkAction(pointer)) return;
    if (editor.textureDragActive && !editor.mouseButtonState) dropTexture();
    currentTool().run(pointer);
}

void drawViewEditTool(RenderDevice& device) {
    if (const auto draw = currentTool().draw) draw(device);
}

} // namespace korvane
