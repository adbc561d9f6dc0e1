#include "app/keyboard.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>
#include <vector>

#include "app/animation_commands.h"
#include "app/commands.h"
#include "app/file_commands.h"
#include "app/held_transforms.h"
#include "app/main_window.h"
#include "app/script_editor.h"
#include "app/side_panels.h"
#include "app/texture_strip.h"
#include "editing/brush_commands.h"
#include "editing/edit_objects.h"
#include "editing/selection_commands.h"
#include "editing/tools/mapping_drags.h"
#include "editing/tools/selection_tools.h"
#include "editing/undo.h"
#include "editing/uv_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "editor/typed_key.h"
#include "platform/window.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "scene/scene.h"
#include "script_api/input.h"

namespace korvane {
namespace {

std::vector<Message> recordedMessages;

void recordMessage(const Message& message) {
    if (!editor.macroRecording) return;
    const bool key = message.id == WM_KEYDOWN || message.id == WM_KEYUP;
    const bool ownKey = message.wParam == 'D' || message.wParam == 'S' || message.wParam == 'M';
    if (message.id == WM_COMMAND || (key && !ownKey)) recordedMessages.push_back(message);
    editor.recordedMessageCount = int(recordedMessages.size());
}

void eraseRecording() {
    recordedMessages.clear();
    editor.recordedMessageCount = 0;
}

void toggleRecording() {
    if (!editor.macroRecording) eraseRecording();
    // The Ctrl of a Ctrl+S is let go after the end, so a replay would hold it for ever.
    while (!recordedMessages.empty() && recordedMessages.back().id == WM_KEYDOWN &&
           recordedMessages.back().wParam == VK_CONTROL)
        recordedMessages.pop_back();
    editor.recordedMessageCount = int(recordedMessages.size());
    editor.macroRecording = !editor.macroRecording;
    showViewMessage(editor.macroRecording
                        ? "S records keys and commands, until the next S. It does not save: that "
                          "is \"Save\" in the menu \"Files\"."
                        : "The recording has ended. M plays it.");
}

void tellWhyNoPlay() {
    showViewMessage("F3 does not play in this mode. First leave the mode that is on.");
}

// What the last click has told would stay over the play, or beside another object.
void hideObjectInfo() { showTooltip(""); }

void togglePlay() {
    hideObjectInfo();
    toggleAnimationPlayback();
    // Who reads its mistakes goes on writing beside the keys that play.
    if (editor.animationPlayState && scriptMistakes().empty()) takeKeysFromScript();
}

template <int step>
void selectNeighbour() {
    const int next = editor.currentObjectIndex + step;
    if (next < 0 || next >= selectableCount())
        return showViewMessage(std::string("This is the ") + (step < 0 ? "first" : "last") +
                               " one. Tab goes round, from the last one to the first.");
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, next);
    hideObjectInfo();
}

void selectNextObject() {
    if (editor.faceSelectionMode || selectableCount() == 0) return;
    endDrags();
    hideObjectInfo();
    editor.secondObjectIndex = editor.currentObjectIndex;
    editor.currentObjectIndex = (editor.currentObjectIndex + 1) % selectableCount();
    // Only the begin of the painting asks about it.
    if (editor.texturePaintingMode && currentObject() && !currentObject()->paintedMapping)
        showViewMessage("This object is not set up for painting: the paint shows wherever the same "
                        "texture is.");
}

template <bool selected>
void selectAll() {
    for (const auto& object : editedObjects()) object->selected = selected;
    showViewMessage(tellSelected(editedObjects()));
}

void cycleGlow() {
    constexpr int glowLevels = 4;
    const int level = (theScene.viewDisplayMode + 1) % glowLevels;
    changeSettings([=](Scene& scene) { scene.viewDisplayMode = level; });
    showViewMessage(level ? "GLOW " + std::to_string(level) : "GLOW OFF");
}

bool anyMode() { return true; }
bool isMapping() { return editor.mappingViewShown && !editor.animationPlayState; }
bool isNotMapping() { return !editor.mappingViewShown; }
bool selectsFaces() { return editor.faceSelectionMode && !editor.animationPlayState; }
bool canChangeObject() { return modesAllow(ModeUse::chosenByKeys); }
bool selectsSeveral() {
    return canChangeObject() && editor.multipleSelectionMode && !editor.faceSelectionMode;
}
bool canUndoDabs() {
    return editor.texturePaintingMode && paintStepCount(currentPaintTarget()) > 0;
}
bool canPlay() { return editor.animationPlayState || modesAllow(ModeUse::playKey); }
bool isStopped() { return !editor.animationPlayState; }

constexpr int alone = 0;
constexpr bool repeats = true;
constexpr int functionKey(int number) { return VK_F1 + number - 1; }

struct Shortcut {
    int held, key;
    bool (*isOn)();
    void (*run)();
    bool repeated = false; // acts again while the key is held
};

// The first row that fits uses up the press. So does Ctrl with any other letter, except in a play,
// whose script may read it.
constexpr Shortcut shortcuts[] = {
    // The spray tool takes back its dabs for as long as it finds the key held.
    {VK_CONTROL, 'Z', canUndoDabs, [] { editor.keyStates['Z'] = true; }, repeats},
    {VK_CONTROL, 'A', selectsSeveral, selectAll<true>},
    {VK_CONTROL, 'Q', selectsSeveral, selectAll<false>},
    {VK_CONTROL, VK_DOWN, canChangeObject, selectNeighbour<1>, repeats},
    {VK_CONTROL, VK_RIGHT, canChangeObject, selectNeighbour<1>, repeats},
    {VK_CONTROL, VK_UP, canChangeObject, selectNeighbour<-1>, repeats},
    {VK_CONTROL, VK_LEFT, canChangeObject, selectNeighbour<-1>, repeats},

    {'H', VK_PRIOR, isStopped, [] { showNeighbourBoneKey(-1); }, repeats},
    {'H', VK_NEXT, isStopped, [] { showNeighbourBoneKey(1); }, repeats},
    {'J', VK_PRIOR, isStopped, [] { showNeighbourKey(-1); }, repeats},
    {'J', VK_NEXT, isStopped, [] { showNeighbourKey(1); }, repeats},
    {'K', VK_PRIOR, isStopped, [] { showNeighbourFrame(-1); }, repeats},
    {'K', VK_NEXT, isStopped, [] { showNeighbourFrame(1); }, repeats},

    {'B', VK_PRIOR, anyMode, [] { changeBrushRadius(-1); }, repeats},
    {'B', VK_NEXT, anyMode, [] { changeBrushRadius(1); }, repeats},
    {'B', VK_LEFT, anyMode, [] { changeBrushStrength(-1); }, repeats},
    {'B', VK_RIGHT, anyMode, [] { changeBrushStrength(1); }, repeats},

    {'Z', VK_PRIOR, isMapping, widenMappingRange, repeats},
    {'Z', VK_NEXT, isMapping, narrowMappingRange, repeats},
    {alone, VK_RETURN, isMapping, showWholeTexture},
    {alone, VK_SPACE, isMapping, showSelectedPoints},
    {alone, 'M', isMapping, [] { runEdit("merge mapping", mergeSelectedPoints); }},
    {alone, 'S', isMapping, [] { static_cast<void>(storeSelectedPoint()); }},
    {alone, 'R', isMapping, [] { runEdit("read mapping", readStoredPoint); }},
    {alone, 'P', isMapping, [] { runEdit("planar mapping", projectSelectedFacesFlat); }},
    {alone, 'O', isMapping, [] { runEdit("cylindrical mapping", projectSelectedFacesRound); }},
    {alone, 'D', isMapping, [] { runEdit("detach mapping", detachSelectedMapping); }},
    {alone, 'A', isMapping, [] { runEdit("gather mapping", gatherFacesAtStoredPoint); }},

    {alone, 'R', selectsFaces, startMappingRotation},
    {alone, 'T', selectsFaces, startMappingTranslation},
    {alone, 'X', isStopped, toggleSelectionRestriction},

    // In a play they are letters of the game, as M is.
    {alone, 'D', isStopped, eraseRecording},
    {alone, 'S', isStopped, toggleRecording},
    {VK_CONTROL, 'S', isStopped, toggleRecording}, // a habit of many hands, which is told the truth
    {alone, 'G', anyMode, cycleGlow},
    {alone, VK_NUMPAD0 + 7, anyMode, cycleGlow},
    {alone, 'W', isStopped, [] { writeObjectsLog(); }},
    {alone, functionKey(3), canPlay, togglePlay},
    {alone, functionKey(3), anyMode, tellWhyNoPlay},
    {alone, functionKey(4), anyMode, [] { editor.actionListShown = !editor.actionListShown; }},
    {alone, functionKey(5), anyMode, [] { editor.shadowsEnabled = !editor.shadowsEnabled; }},
    {alone, functionKey(9), anyMode, [] { takeScreenshot(); }},
};

// The keys themselves stand in the rows of the commands.
struct CommandShortcut {
    CommandId command;
    bool (*isOn)();
    bool repeated = false;
    void (*run)() = nullptr; // in place of the command
};
constexpr CommandShortcut commandShortcuts[] = {
    {CommandId::center, isNotMapping},
    {CommandId::bound, isNotMapping},
    {CommandId::duplicate, isNotMapping},
    {CommandId::detach, isNotMapping},
    {CommandId::invertNormals, isNotMapping},
    {CommandId::optimize, isNotMapping},
    {CommandId::apply, isNotMapping},
    {CommandId::booleanAdd, isNotMapping},
    {CommandId::booleanSub, isNotMapping},
    {CommandId::merge, isNotMapping},
    {CommandId::undo, anyMode},
    {CommandId::extrudeFaces, selectsFaces},
    {CommandId::editScript, isStopped, !repeats, toggleScriptWindowByKey},
};

bool isLetter(int key) { return key >= 'A' && key <= 'Z'; }

// Ctrl gives a letter another meaning or none, and with Shift none.
bool isPressed(KeyPress press, int key) {
    if (press.key != key) return false;
    const bool control = editor.keyStates[VK_CONTROL];
    if (press.held == VK_CONTROL) return control && !(isLetter(key) && editor.keyStates[VK_SHIFT]);
    return press.held == alone ? !(control && isLetter(key)) : bool(editor.keyStates[press.held]);
}

void runCommandShortcut(int key, bool repeated) {
    for (const auto& [command, isOn, mayRepeat, run] : commandShortcuts) {
        if (!isPressed(rowOfCommand(command).key, key) || !isOn()) continue;
        editor.keyStates[key] = false;
        if (!repeated || mayRepeat) run ? run() : postCommand(command);
        return;
    }
    if (isLetter(key) && editor.keyStates[VK_CONTROL] && isStopped()) editor.keyStates[key] = false;
}

// A repeat does not bring back a press that somebody has used.
void handlePress(int key, bool repeated) {
    if (!repeated) editor.keyStates[key] = true;
    editor.lastKeyDown = key;
    if (!repeated || key != VK_CAPITAL) typedKey.press(key, editor.keyStates[VK_SHIFT], repeated);

    const auto shortcut = std::ranges::find_if(shortcuts, [&](const Shortcut& row) {
        return isPressed({row.key, row.held}, key) && row.isOn();
    });
    if (shortcut == std::end(shortcuts)) return runCommandShortcut(key, repeated);
    editor.keyStates[key] = false;
    if (shortcut->held) leaveKeyToShortcut(shortcut->held);
    if (!repeated || shortcut->repeated) shortcut->run();
}

void handleRelease(int key) {
    switch (key) {
    case functionKey(1): return showTextureStrip(!editor.texturePanelVisible);
    case functionKey(2): return showSidePanels(!editor.panelsVisible);
    case VK_TAB: return selectNextObject();
    case VK_SPACE:
        if (editor.lightEditMode && editor.lightDialogOnSpace)
            runCommand(CommandId::lightParameters);
        return;
    }
    if (key != rowOfCommand(CommandId::deleteSelection).key.key || editor.keyStates[VK_CONTROL] ||
        editor.animationPlayState)
        return;
    if (!theScene.lightingShown)
        runCommand(CommandId::deleteSelection);
    else
        showViewMessage("Del does nothing in the lit view.");
}

struct PanKey {
    Key key;
    Vec3 direction;
};
constexpr PanKey panKeys[] = {
    {VK_PRIOR, {0, -1, 0}}, {VK_NEXT, {0, 1, 0}}, {VK_LEFT, {-1, 0, 0}},
    {VK_RIGHT, {1, 0, 0}},  {VK_UP, {0, 0, -1}},  {VK_DOWN, {0, 0, 1}},
};

} // namespace

void handleKeys(const Message& message) {
    recordMessage(message);
    if (message.id == WM_KEYDOWN) {
        const auto key = uint8_t(message.wParam);
        handlePress(key, message.repeated);
        if (!message.repeated && editor.keyStates[key]) keepPressForScript(Key(key));
        editor.paintRequested = true;
    }
    if (message.id == WM_KEYUP) {
        // A lost focus or a dialog has let the key go already, and that is no wish to delete.
        if (std::exchange(editor.keyStates[uint8_t(message.wParam)], false))
            handleRelease(message.wParam);
        if (message.wParam == VK_SPACE) editor.lightDialogOnSpace = true;
        editor.paintRequested = true;
    }
}

bool isPanKeyHeld() {
    return editor.pickedBoneId == -1 && !editor.animationPlayState && !editor.keyStates['Z'] &&
           std::ranges::any_of(panKeys,
                               [](const PanKey& row) { return editor.keyStates[row.key]; });
}

void panByHeldKeys() {
    if (!isPanKeyHeld()) return;
    // The first picture after a pause took long, and is no reason for a leap.
    const float step = 0.1f * std::min(editor.frameTimeStep, 6.0f);
    for (const auto& [key, direction] : panKeys)
        if (editor.keyStates[key]) editor.cameraPanOffset += direction * step;
}

void replayMessages() {
    if (!std::exchange(editor.keyStates['M'], false) || editor.animationPlayState) return;
    // A recording that runs takes in what it replays.
    const std::vector<Message> replayed = recordedMessages;
    for (const Message& message : replayed) {
        mainWindowProc(message);
        editor.pendingCommand = noCommand; // what a key asks for follows it in the recording
    }
}

} // namespace korvane
