#include "app/main_loop.h"

#include <algorithm>
#include <utility>

#include "app/backup.h"
#include "app/editor_windows.h"
#include "app/file_commands.h"
#include "app/keyboard.h"
#include "app/main_window.h"
#include "editing/settle_scene.h"
#include "editing/tools/bone_picking.h"
#include "editing/tools/view_edit_tool.h"
#include "editor/editor_state.h"
#include "view/panels/panel_column.h"

namespace korvane {
namespace {

// In time with the pictures.
void moveByHeldKeys() {
    panByHeldKeys();
    nudgeCurrentBoneByKeys();
}

// As a message, for the recorder. A command may ask for another one, which also runs now.
void runPendingCommand() {
    while (editor.pendingCommand != noCommand)
        mainWindowProc(
            {.id = WM_COMMAND, .wParam = int(std::exchange(editor.pendingCommand, noCommand))});
}

bool messageShown = false; // in the last picture

// Asks for the pictures that nobody else asks for.
void animate() {
    const bool showsMessage = isViewMessageShown();
    if (showsMessage != messageShown || editor.animationPlayState || panelsAreMoving() ||
        isPanKeyHeld() || isBoneKeyHeld())
        editor.paintRequested = true;
    messageShown = showsMessage;
}

// What is not backed up yet wakes the program when its time has come.
std::chrono::milliseconds untilBackup = noLimit;

bool mustGoOn() {
    return editor.paintRequested || editor.pendingCommand != noCommand || editor.mouseButtonState ||
           editor.viewMouseMode || isPanKeyHeld() || isBoneKeyHeld();
}

// A message must go from the view when its time is over.
std::chrono::milliseconds untilMessageEnds(std::chrono::milliseconds longestWait) {
    using namespace std::chrono;
    if (!messageShown) return longestWait;
    const auto left = ceil<milliseconds>(editor.messageEnd - steady_clock::now());
    return std::clamp(left, milliseconds(0), longestWait);
}

} // namespace

void handOn(const Message& message) {
    if (message.id == WM_PAINT) moveByHeldKeys();
    dispatchMessage(message);
    if (message.id == WM_KEYDOWN || message.id == WM_KEYUP) tapCurrentBoneByKeys();
}

bool runLoopTurn(std::chrono::milliseconds longestWait) {
    // What a message has changed is looked at once more before the program sleeps.
    static bool sawMessage = true;
    const bool goOn = sawMessage || mustGoOn();
    const auto message = takeMessage(goOn ? std::chrono::milliseconds(1)
                                          : std::min(untilMessageEnds(longestWait), untilBackup));
    sawMessage = message.has_value();
    if (message && message->id == WM_QUIT) {
        if (!message->wParam) return false;
        quitForSystem();
    }
    if (message) handOn(*message);

    // Paints come by themselves and are no reason to wait, and the next key must find this one
    // done.
    if (message && message->id == WM_KEYDOWN) runPendingCommand();
    if (!message) saveWindowSize();
    if (!message || message->id == WM_PAINT) {
        runPendingCommand();
        untilBackup = autoBackupScene();
        tellBackupFailure();
    }

    replayMessages();
    runViewEditTool();
    animate();
    if (editor.paintRequested) settleScene();
    invalidateOnRequest();
    return true;
}

void runMainLoop() {
    while (runLoopTurn(noLimit)) {
    }
}

} // namespace korvane
