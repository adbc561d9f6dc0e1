#include "app/editor_toolbar.h"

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
    int command;
    bool (*enabled)();
    bool (*checked)() = nullptr;
    bool startsGroup = false;
};

// In the order of the pictures.
const Button buttons[] = {
    {40045, canTransform},
    {40051, canTransform},
    {40047, canTransform},
    {40048, canTransform},
    {40049, canTransform},
    {40050, canTransform},
    {40062, canTransform, nullptr, true},
    {40063, canTransform},
    {40064, canTransform},
    {40065, canTransform},
    {40066, canTransform},
    {40067, canTransform},
    {40075, canTransform, nullptr, true},
    {40076, canTransform},
    {40077, canTransform},
    {40078, canTransform},
    {40079, canTransform},
    {40080, canTransform},
    {40234, canCurve, runsAlong<&EditModes::curveMode, 1>, true},
    {40236, canCurve, runsAlong<&EditModes::curveMode, 2>},
    {40239, canCurve, runsAlong<&EditModes::curveMode, 3>},
    {40240, canStretch, runsAlong<&EditModes::stretchMode, 1>},
    {40241, canStretch, runsAlong<&EditModes::stretchMode, 2>},
    {40242, canStretch, runsAlong<&EditModes::stretchMode, 3>},
    {40094, always, isOn<&EditModes::emptyObjectsVisible>, true},
    {40095, always, isOn<&EditModes::exteriorObjectsVisible>},
    {40233, objectMode, isOn<&EditModes::cullInSelection>},
    {40096, canEditMesh, isOn<&EditModes::faceSelectionMode>, true},
    {40202, canEditMesh, isOn<&EditModes::vertexSelectionMode>},
    {40222, canEditMesh, isOn<&EditModes::faceCreationMode>},
    {40114, canSetLights, isOn<&EditModes::lightSetMode>, true},
    {40154, canEditLights, isOn<&EditModes::lightEditMode>},
    {40115, canLight, [] { return theScene.lightingShown; }},
    {40164, hasAddedObjects, [] { return editor.addedObjectMode; }, true},
    {40204, canEditVegetals, isOn<&EditModes::vegetalEditMode>},
    {40304, canPoseVegetals, isOn<&EditModes::poseVegetalMode>},
    {40305, canPoseAdded, isOn<&EditModes::poseAddedMode>},
    {40169, canLightAgain},
    {40179, canSelectSeveral, [] { return editor.multipleSelectionMode; }},
    {40230, canPaint, isOn<&EditModes::texturePaintingMode>},
    {40232, canMap, isOn<&EditModes::mappingViewShown>},
};

int stateOf(const Button& button) {
    const bool enabled = canRunCommand(button.command) && button.enabled();
    const bool checked = button.checked && button.checked();
    return (enabled ? TBSTATE_ENABLED : 0) | (checked ? TBSTATE_CHECKED : 0);
}

} // namespace

std::vector<ToolbarButton> toolbarButtons() {
    std::vector<ToolbarButton> made;
    for (const Button& button : buttons)
        made.push_back({.id = button.command,
                        .tip = findCommand(button.command)->caption,
                        .state = stateOf(button),
                        .startsGroup = button.startsGroup});
    return made;
}

void refreshToolbarButtonStates(Toolbar& toolbar) {
    for (const Button& button : buttons)
        if (const int state = stateOf(button); state != toolbar.state(button.command))
            toolbar.setState(button.command, state);
}

} // namespace korvane
