#include "app/editor_toolbar.h"

#include <cstdlib>
#include <optional>

#include "app/commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

// When a button can act, and what the user is told that it waits for.
struct Condition {
    bool (*isMet)();
    const char* waitsFor = "";
};

bool isObjectMode() {
    return currentObject() && !theScene.lightingShown && !editor.vegetalEditMode;
}
bool isAnySelection() {
    return isObjectMode() || (theScene.lightingShown && editor.addedObjectMode) ||
           editor.vegetalEditMode;
}
const char* const leaveTheMode = "First leave the mode that is on.";

constexpr Condition always{[] { return true; }};
constexpr Condition objectMode{isObjectMode,
                               "Needs a current object. Not in the lit view, nor with plants."};
constexpr Condition anySelection{isAnySelection, "Needs a current object, outside the lit view."};
constexpr Condition canTransform{
    [] { return (isAnySelection() || editor.lightEditMode) && modesAllow(ModeUse::stepButtons); },
    "Needs something to move, and a mode in which it can be moved."};
constexpr Condition canPoseVegetals{
    [] {
        return !theScene.vegetals.empty() && !theScene.worldObjects.empty() &&
               editor.poseVegetalIndex >= 0;
    },
    "Edit plants first, click one, and choose \"Get Vegetal to Pose\" in the menu."};
constexpr Condition canPoseAdded{[] { return editor.poseAddedObject != nullptr; },
                                 "Choose \"Get this to Replicate\" on an added object first."};
constexpr Condition hasVegetals{[] { return !theScene.vegetals.empty(); },
                                "There are no plants yet. Right click, \"Create\", \"Add\"."};
constexpr Condition hasAddedObjects{[] { return !theScene.addedObjects.empty(); },
                                    "There are no added objects yet."};
constexpr Condition canLight{
    [] {
        return (!theScene.worldObjects.empty() || !theScene.addedObjects.empty()) &&
               !editor.animationPlayState && modesAllow(ModeUse::lightingButton);
    },
    "Needs an object, and no play or other mode."};
constexpr Condition canLightAgain{[] { return !theScene.worldObjects.empty() && !isObjectMode(); },
                                  "Only in the lit view, and not with plants."};
constexpr Condition canCull{[] { return editor.cullInSelection || isObjectMode(); },
                            objectMode.waitsFor};

// What the caption of a button leaves open, or tells the other way round.
const char* hintOf(CommandId command) {
    switch (command) {
    case CommandId::movePositiveX: return "The number x gets smaller.";
    case CommandId::movePositiveY: return "The number y gets smaller: up.";
    case CommandId::movePositiveZ: return "The number z gets smaller.";
    case CommandId::moveNegativeX: return "The number x gets larger.";
    case CommandId::moveNegativeY: return "The number y gets larger: down.";
    case CommandId::moveNegativeZ: return "The number z gets larger.";
    case CommandId::growX:
    case CommandId::growY:
    case CommandId::growZ:
        return "Larger. Selected vertices spread around a main direction of their own.";
    case CommandId::shrinkX:
    case CommandId::shrinkY:
    case CommandId::shrinkZ:
        return "Smaller. Selected vertices gather around a main direction of their own.";
    case CommandId::toggleCullInSelection:
        return "For faces. Vertices are selected on the far side too.";
    case CommandId::multipleSelectionMode:
        return "It works well, whatever its name says. A double click adds an object.";
    case CommandId::lightSetMode: return "On the current world object.";
    case CommandId::relightObject: // it can be pressed while plants are edited, too
        return editor.vegetalEditMode && canLightAgain.isMet() ? canLightAgain.waitsFor : nullptr;
    default: return nullptr;
    }
}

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
    Condition condition; // of a mode: whether it can begin, as far as the scene goes
    bool (*checked)() = nullptr;
    bool startsGroup = false;
    std::optional<EditMode> mode = {};
};

template <EditMode mode>
constexpr Button switches(CommandId command, Condition condition, bool startsGroup = false) {
    return {command, condition, [] { return isOn(mode); }, startsGroup, mode};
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
    {CommandId::toggleCullInSelection, canCull, isShown<&EditModes::cullInSelection>},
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

// Null when it can act. A mode that is on can be left whatever the scene holds now.
const char* whatItWaitsFor(const Button& button, bool checked) {
    if (button.mode && !isOffered(*button.mode)) return leaveTheMode;
    const bool canBeLeft = button.mode && checked;
    return canBeLeft || button.condition.isMet() ? nullptr : button.condition.waitsFor;
}

int stateOf(const Button& button) {
    const bool checked = button.checked && button.checked();
    return (whatItWaitsFor(button, checked) ? 0 : TBSTATE_ENABLED) |
           (checked ? TBSTATE_CHECKED : 0);
}

std::string tipOf(const Button& button) {
    std::string tip = rowOfCommand(button.command).caption;
    for (const char* more :
         {hintOf(button.command), whatItWaitsFor(button, button.checked && button.checked())})
        if (more) tip += std::string("\n") + more;
    return tip;
}

} // namespace

std::vector<ToolbarButton> toolbarButtons() {
    std::vector<ToolbarButton> made;
    for (const Button& button : buttons)
        made.push_back({.id = int(button.command),
                        .tip = tipOf(button),
                        .state = stateOf(button),
                        .startsGroup = button.startsGroup});
    return made;
}

void refreshToolbarButtonStates(Toolbar& toolbar) {
    for (const Button& button : buttons) {
        if (const int state = stateOf(button); state != toolbar.state(int(button.command)))
            toolbar.setState(int(button.command), state);
        toolbar.setTip(int(button.command), tipOf(button));
    }
}

} // namespace korvane
