#include "app/keyboard.h"

#include <algorithm>

#include "app/commands.h"
#include "app/file_commands.h"
#include "app/main_window.h"
#include "app/side_panels.h"
#include "app/texture_strip.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

std::vector<Message> recordedMessages;

// A press acts once, however long the key is held.
bool takePress(int key) { return std::exchange(editor.keyStates[key], false); }

void recordMessage(const Message& message) {
    if (!editor.macroRecording) return;
    const bool key = message.id == WM_KEYDOWN || message.id == WM_KEYUP;
    const bool ownKey = message.wParam == 'D' || message.wParam == 'S' || message.wParam == 'M';
    if (message.id == WM_COMMAND || (key && !ownKey)) recordedMessages.push_back(message);
}

void controlRecorder() {
    if (takePress('D')) recordedMessages.clear();
    if (takePress('S')) {
        if (!editor.macroRecording) recordedMessages.clear();
        editor.macroRecording = !editor.macroRecording;
    }
    editor.recordedMessageCount = int(recordedMessages.size());
}

struct DigitCommand {
    char digit;
    CommandId command;
};
constexpr DigitCommand digitCommands[] = {
    {'1', CommandId::center}, {'2', CommandId::bound},         {'3', CommandId::duplicate},
    {'4', CommandId::detach}, {'5', CommandId::invertNormals}, {'6', CommandId::optimize},
    {'7', CommandId::apply},  {'8', CommandId::booleanAdd},    {'9', CommandId::booleanSub},
    {'0', CommandId::merge},
};

void selectNeighbour(int step) {
    const int next = editor.currentObjectIndex + step;
    if (!findObject(theScene.worldObjects, next)) return;
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, next);
}

void handleControlKeys() {
    for (const auto& [digit, command] : digitCommands)
        if (takePress(digit)) postCommand(command);
    if (takePress('Z')) postCommand(CommandId::undo);
    if (takePress(VK_DOWN) || takePress(VK_RIGHT)) selectNeighbour(1);
    if (takePress(VK_UP) || takePress(VK_LEFT)) selectNeighbour(-1);
}

void selectNextObject() {
    const int count = int(editedObjects().size());
    if (editor.faceSelectionMode || count == 0) return;
    editor.secondObjectIndex = editor.currentObjectIndex;
    editor.currentObjectIndex = (editor.currentObjectIndex + 1) % count;
}

void cycleGlow() {
    constexpr int glowLevels = 4;
    theScene.viewDisplayMode = (theScene.viewDisplayMode + 1) % glowLevels;
}

void handleRelease(int key) {
    switch (key) {
    case VK_F1: return showTextureStrip(!editor.texturePanelVisible);
    case VK_F1 + 1: return showSidePanels(!editor.panelsVisible);
    case VK_F1 + 2: return showViewMessage("F3 is not available yet.");
    case VK_F1 + 3: editor.actionListShown = !editor.actionListShown; return;
    case VK_F1 + 4: editor.shadowsEnabled = !editor.shadowsEnabled; return;
    case VK_F1 + 5: return runCommand(CommandId::editScript);
    case VK_TAB: return selectNextObject();
    case VK_SPACE:
        if (editor.lightEditMode && editor.lightDialogOnSpace)
            runCommand(CommandId::lightParameters);
        return;
    case VK_DELETE:
        if (!editor.keyStates[VK_CONTROL] && !theScene.lightingShown)
            runCommand(CommandId::deleteSelection);
        return;
    }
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
        editor.keyStates[uint8_t(message.wParam)] = true;
        editor.lastKeyDown = message.wParam;
        editor.paintRequested = true;
    }
    controlRecorder();
    if ((takePress('G') || takePress(VK_NUMPAD0 + 7)) && !message.repeated) cycleGlow();
    if (takePress('W') && !message.repeated) writeObjectsLog();
    if (takePress(VK_F1 + 8) && !message.repeated) takeScreenshot();
    if (editor.keyStates[VK_CONTROL] && !editor.mappingViewShown) handleControlKeys();
    if (editor.faceSelectionMode && takePress('E')) postCommand(CommandId::extrudeFaces);
    if (message.id == WM_KEYUP) {
        editor.keyStates[uint8_t(message.wParam)] = false;
        handleRelease(message.wParam);
        editor.lightDialogOnSpace = true;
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
    if (!takePress('M')) return;
    // A recording that runs takes in what it replays.
    const std::vector<Message> replayed = recordedMessages;
    for (const Message& message : replayed) mainWindowProc(message);
}

} // namespace korvane
