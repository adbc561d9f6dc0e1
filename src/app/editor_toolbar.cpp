#include "app/editor_toolbar.h"

#include <cstdlib>
#include <optional>

#include "app/commands.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

bool objectMode() { return currentObject() && !theScene.lightingShown && !editor.vegetalEditMode; }
bool anySelection() {
    return objectMode() || (theScene.lightingShown && editor.addedObjectMode) ||
           editor.vegetalEditMode;
}
bool always() { return true; }
bool canTransform() {
    return (anySelection() || editor.lightEditMode) && modesAllow(ModeUse::stepButtons);
}
bool canPoseVegetals() {
    return !theScene.vegetals.empty() && !theScene.worldObjects.empty() &&
           editor.poseVegetalIndex >= 0;
}
bool canPoseAdded() { return editor.poseAddedObject != nullptr; }
bool hasVegetals() { return !theScene.vegetals.empty(); }
bool hasAddedObjects() { return !theScene.addedObjects.empty(); }
bool canLight() {
    return (!theScene.worldObjects.empty() || !theScene.addedObjects.empty()) &&
           !editor.animationPlayState && modesAllow(ModeUse::lightingButton);
}
bool canLightAgain() { return !theScene.worldObjects.empty() && !objectMode(); }

// A mode that runs along an axis, in either direction.
template <int EditModes::*mode, int axis>
bool runsAlong() {
    return std::abs(editor.*mode) == axis;
}
template <bool EditModes::*shown>
bool isShown() {
    return editor.*shown;
}

struct Button {
    CommandId command;
    bool (*enabled)(); // of a mode: whether it can begin, as far as the scene goes
    bool (*checked)() = nullptr;
    bool startsGroup = false;
    std::optional<EditMode> mode = {};
};

template <EditMode mode>
constexpr Button switches(CommandId command, bool (*enabled)(), bool startsGroup = false) {
    return {command, enabled, [] { return isOn(mode); }, startsGroup, mode};
}
template <EditMode mode>
constexpr Button runs(CommandId command, bool (*along)(), bool startsGroup = false) {
    return {command, anySelection, along, startsGroup, mode};
}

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
    runs<EditMode::curve>(CommandId::curveX, runsAlong<&EditModes::curveMode, 1>, true),
    runs<EditMode::curve>(CommandId::curveY, runsAlong<&EditModes::curveMode, 2>),
    runs<EditMode::curve>(CommandId::curveZ, runsAlong<&EditModes::curveMode, 3>),
    runs<EditMode::stretch>(CommandId::stretchX, runsAlong<&EditModes::stretchMode, 1>),
    runs<EditMode::stretch>(CommandId::stretchY, runsAlong<&EditModes::stretchMode, 2>),
    runs<EditMode::stretch>(CommandId::stretchZ, runsAlong<&EditModes::stretchMode, 3>),
    {CommandId::toggleEmptyObjects, always, isShown<&EditModes::emptyObjectsVisible>, true},
    {CommandId::toggleExteriorObjects, always, isShown<&EditModes::exteriorObjectsVisible>},
    {CommandId::toggleCullInSelection, [] { return editor.cullInSelection || objectMode(); },
     isShown<&EditModes::cullInSelection>},
    switches<EditMode::faceSelection>(CommandId::faceSelectionMode, objectMode, true),
    switches<EditMode::vertexSelection>(CommandId::vertexSelectionMode, objectMode),
    switches<EditMode::faceCreation>(CommandId::faceCreationMode, objectMode),
    switches<EditMode::lightPosing>(CommandId::lightSetMode, anySelection, true),
    switches<EditMode::lights>(CommandId::lightEditMode, anySelection),
    {CommandId::toggleLighting, canLight, [] { return theScene.lightingShown; }},
    switches<EditMode::addedObjects>(CommandId::addedObjectMode, hasAddedObjects, true),
    switches<EditMode::vegetals>(CommandId::vegetalEditMode, hasVegetals),
    switches<EditMode::vegetalPosing>(CommandId::poseVegetalMode, canPoseVegetals),
    switches<EditMode::addedPosing>(CommandId::poseAddedMode, canPoseAdded),
    {CommandId::relightObject, canLightAgain},
    switches<EditMode::multipleSelection>(CommandId::multipleSelectionMode, objectMode),
    switches<EditMode::painting>(CommandId::paintingMode, objectMode),
    switches<EditMode::mapping>(CommandId::mappingMode, objectMode),
};

// A mode that is on can be left whatever the scene holds now.
bool isEnabled(const Button& button, bool checked) {
    if (!button.mode) return button.enabled();
    return isOffered(*button.mode) && (checked || button.enabled());
}

int stateOf(const Button& button) {
    const bool checked = button.checked && button.checked();
    return (isEnabled(button, checked) ? TBSTATE_ENABLED : 0) | (checked ? TBSTATE_CHECKED : 0);
}

} // namespace

std::vector<ToolbarButton> toolbarButtons() {
    std::vector<ToolbarButton> made;
    for (const Button& button : buttons)
        made.push_back({.id = int(button.command),
                        .tip = rowOfCommand(button.command).caption,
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
