#include "app/editor_toolbar.h"

#include <cstdlib>

#include "app/commands.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

// The modes that shut each other out.
enum Mode : unsigned {
    CURVE = 1 << 0,
    STRETCH = 1 << 1,
    MAPPING_VIEW = 1 << 2,
    PAINTING = 1 << 3,
    LIGHT_SET = 1 << 4,
    LIGHT_EDIT = 1 << 5,
    VEGETAL_EDIT = 1 << 6,
    POSING = 1 << 7,
};

unsigned activeModes() {
    unsigned modes = 0;
    if (editor.curveMode) modes |= CURVE;
    if (editor.stretchMode) modes |= STRETCH;
    if (editor.mappingViewShown) modes |= MAPPING_VIEW;
    if (editor.texturePaintingMode) modes |= PAINTING;
    if (editor.lightSetMode) modes |= LIGHT_SET;
    if (editor.lightEditMode) modes |= LIGHT_EDIT;
    if (editor.vegetalEditMode) modes |= VEGETAL_EDIT;
    if (editor.poseVegetalMode || editor.poseAddedMode) modes |= POSING;
    return modes;
}

bool freeExcept(unsigned allowed) { return !(activeModes() & ~allowed); }

bool objectMode() { return currentObject() && !theScene.lightingShown && !editor.vegetalEditMode; }
bool anySelection() {
    return objectMode() || (theScene.lightingShown && editor.addedObjectMode) ||
           editor.vegetalEditMode;
}
bool noFaceMode() { return !editor.faceCreationMode && !editor.faceSelectionMode; }
bool noSubObjectMode() { return noFaceMode() && !editor.vertexSelectionMode; }

bool always() { return true; }
bool canTransform() {
    return (anySelection() || editor.lightEditMode) && freeExcept(LIGHT_EDIT | VEGETAL_EDIT) &&
           noFaceMode();
}
bool canCurve() { return freeExcept(CURVE) && noSubObjectMode() && anySelection(); }
bool canStretch() { return freeExcept(STRETCH) && noSubObjectMode() && anySelection(); }
bool canEditMesh() { return freeExcept(0) && objectMode(); }
bool canSetLights() { return freeExcept(LIGHT_SET) && noSubObjectMode() && anySelection(); }
bool canEditLights() { return freeExcept(LIGHT_EDIT) && noSubObjectMode() && anySelection(); }
bool canSelectSeveral() { return freeExcept(0) && noSubObjectMode() && objectMode(); }
bool canPaint() { return freeExcept(PAINTING) && noSubObjectMode() && objectMode(); }
bool canMap() { return freeExcept(MAPPING_VIEW) && noSubObjectMode() && objectMode(); }
bool canEditVegetals() {
    return !theScene.vegetals.empty() && freeExcept(VEGETAL_EDIT) && noSubObjectMode();
}
bool canPoseVegetals() {
    return !theScene.vegetals.empty() && !theScene.worldObjects.empty() &&
           editor.poseVegetalIndex >= 0 && !editor.addedObjectMode;
}
bool canPoseAdded() { return editor.poseAddedObject && !editor.addedObjectMode; }
bool hasAddedObjects() { return !theScene.addedObjects.empty(); }
bool canLight() {
    return (!theScene.worldObjects.empty() || !theScene.addedObjects.empty()) &&
           !editor.animationPlayState && freeExcept(PAINTING) && noSubObjectMode();
}
bool canLightAgain() { return !theScene.worldObjects.empty() && !objectMode(); }

// A mode that runs along an axis, in either direction.
template <int EditModes::*mode, int axis>
bool runsAlong() {
    return std::abs(editor.*mode) == axis;
}
template <bool EditModes::*mode>
bool isOn() {
    return editor.*mode;
}

struct Button {
    CommandId command;
    bool (*enabled)();
    bool (*checked)() = nullptr;
    bool startsGroup = false;
};

// In the order of the pictures.
const Button buttons[] = {
    {CommandId::movePositiveX, canTransform},
    {CommandId::moveNegativeX, canTransform},
    {CommandId::movePositiveY, canTransform},
    {CommandId::moveNegativeY, canTransform},
    {CommandId::movePositiveZ, canTransform},
    {CommandId::moveNegativeZ, canTransform},
    {CommandId::turnClockwiseX, canTransform, nullptr, true},
    {CommandId::turnCounterClockwiseX, canTransform},
    {CommandId::turnClockwiseY, canTransform},
    {CommandId::turnCounterClockwiseY, canTransform},
    {CommandId::turnClockwiseZ, canTransform},
    {CommandId::turnCounterClockwiseZ, canTransform},
    {CommandId::growX, canTransform, nullptr, true},
    {CommandId::shrinkX, canTransform},
    {CommandId::growY, canTransform},
    {CommandId::shrinkY, canTransform},
    {CommandId::growZ, canTransform},
    {CommandId::shrinkZ, canTransform},
    {CommandId::curveX, canCurve, runsAlong<&EditModes::curveMode, 1>, true},
    {CommandId::curveY, canCurve, runsAlong<&EditModes::curveMode, 2>},
    {CommandId::curveZ, canCurve, runsAlong<&EditModes::curveMode, 3>},
    {CommandId::stretchX, canStretch, runsAlong<&EditModes::stretchMode, 1>},
    {CommandId::stretchY, canStretch, runsAlong<&EditModes::stretchMode, 2>},
    {CommandId::stretchZ, canStretch, runsAlong<&EditModes::stretchMode, 3>},
    {CommandId::toggleEmptyObjects, always, isOn<&EditModes::emptyObjectsVisible>, true},
    {CommandId::toggleExteriorObjects, always, isOn<&EditModes::exteriorObjectsVisible>},
    {CommandId::toggleCullInSelection, objectMode, isOn<&EditModes::cullInSelection>},
    {CommandId::faceSelectionMode, canEditMesh, isOn<&EditModes::faceSelectionMode>, true},
    {CommandId::vertexSelectionMode, canEditMesh, isOn<&EditModes::vertexSelectionMode>},
    {CommandId::faceCreationMode, canEditMesh, isOn<&EditModes::faceCreationMode>},
    {CommandId::lightSetMode, canSetLights, isOn<&EditModes::lightSetMode>, true},
    {CommandId::lightEditMode, canEditLights, isOn<&EditModes::lightEditMode>},
    {CommandId::toggleLighting, canLight, [] { return theScene.lightingShown; }},
    {CommandId::addedObjectMode, hasAddedObjects, [] { return editor.addedObjectMode; }, true},
    {CommandId::vegetalEditMode, canEditVegetals, isOn<&EditModes::vegetalEditMode>},
    {CommandId::poseVegetalMode, canPoseVegetals, isOn<&EditModes::poseVegetalMode>},
    {CommandId::poseAddedMode, canPoseAdded, isOn<&EditModes::poseAddedMode>},
    {CommandId::relightObject, canLightAgain},
    {CommandId::multipleSelectionMode, canSelectSeveral,
     [] { return editor.multipleSelectionMode; }},
    {CommandId::paintingMode, canPaint, isOn<&EditModes::texturePaintingMode>},
    {CommandId::mappingMode, canMap, isOn<&EditModes::mappingViewShown>},
};

int stateOf(const Button& button) {
    const bool checked = button.checked && button.checked();
    // A mode can always be left, whoever switched it on.
    const bool isMode = button.command != CommandId::toggleLighting;
    const bool enabled = (checked && isMode) || button.enabled();
    return (enabled ? TBSTATE_ENABLED : 0) | (checked ? TBSTATE_CHECKED : 0);
}

} // namespace

std::vector<ToolbarButton> toolbarButtons() {
    std::vector<ToolbarButton> made;
    for (const Button& button : buttons)
        made.push_back({.id = int(button.command),
                        .tip = findCommand(button.command)->caption,
                        .state = stateOf(button),
                        .startsGroup = button.startsGroup});
    return made;
}

void refreshToolbarButtonStates(Toolbar& toolbar) {
    for (const Button& button : buttons)
        if (const int state = stateOf(button); state != toolbar.state(int(button.command)))
            toolbar.setState(int(button.command), state);
}

} // namespace korvane
