#include "app/main_loop.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "app/backup.h"
#include "app/commands.h"
#include "app/dialogs/animation_dialogs.h"
#include "app/editor_windows.h"
#include "app/keyboard.h"
#include "app/main_window.h"
#include "dialogs/messages.h"
#include "editing/settle_scene.h"
#include "editing/tools/bone_picking.h"
#include "editing/tools/view_edit_tool.h"
#include "editor/editor_state.h"
#include "player/bake.h"
#include "player/player.h"
#include "view/panels/panel_column.h"

namespace korvane {
namespace {

void runEditAfterPlay(const char* label, Result<void> (*edit)()) {
    stopAnimationPlayback();
    runEdit(label, edit);
}

// An action stands for a command, or has a function of its own.
struct Action {
    PendingAction action;
    std::optional<CommandId> command;
    void (*run)() = nullptr;
};
constexpr Action actions[] = {
    {PendingAction::loadBank1, CommandId::loadBank1},
    {PendingAction::loadBank2, CommandId::loadBank2},
    {PendingAction::loadBank3, CommandId::loadBank3},
    {PendingAction::loadBank4, CommandId::loadBank4},
    {PendingAction::setTexture, CommandId::setTexture},
    {PendingAction::compileMetaballs, CommandId::compileMetaballs},
    {PendingAction::selectWorldByName, CommandId::selectWorldByName},
    {PendingAction::center, CommandId::center},
    {PendingAction::bound, CommandId::bound},
    {PendingAction::duplicate, CommandId::duplicate},
    {PendingAction::detach, CommandId::detach},
    {PendingAction::invertNormals, CommandId::invertNormals},
    {PendingAction::optimize, CommandId::optimize},
    {PendingAction::apply, CommandId::apply},
    {PendingAction::booleanAdd, CommandId::booleanAdd},
    {PendingAction::booleanSub, CommandId::booleanSub},
    {PendingAction::merge, CommandId::merge},
    {PendingAction::booleanSplit, CommandId::booleanSplit},
    {PendingAction::linear, CommandId::linear},
    {PendingAction::linearApprox, CommandId::linearApprox},
    {PendingAction::linearMesh, CommandId::linearMesh},
    {PendingAction::smoothNormals, CommandId::smoothNormals},
    {PendingAction::tesselate, CommandId::tesselate},
    {PendingAction::tesselateRound, CommandId::tesselateRound},
    {PendingAction::bevel, CommandId::bevel},
    {PendingAction::reduce, CommandId::reduce},
    {PendingAction::tutorials, CommandId::tutorials},
    {PendingAction::nothingToDo, {}, showNothingToDoMessage},
    {PendingAction::website, CommandId::website},
    {PendingAction::extrudeFaces, CommandId::extrudeFaces},
    {PendingAction::flatten, CommandId::flatten},
    {PendingAction::help, CommandId::help},
    {PendingAction::keyframeTransformation,
     {},
     [] { runEdit("paste keys", showKeyframePasteDialog); }},
    {PendingAction::exportBoneTree, {}, [] { runEdit("", exportBoneTree); }},
    {PendingAction::importBoneTree, {}, [] { runEdit("load tree", importBoneTree); }},
    {PendingAction::importAnimation, {}, [] { runEditAfterPlay("load anim", importAnimation); }},
    {PendingAction::exportAnimation, {}, [] { runEditAfterPlay("", exportAnimation); }},
    {PendingAction::calculateScriptAnimation,
     {},
     [] { runEditAfterPlay("script animation", bakeScriptAnimation); }},
};

const Action* findAction(int number) {
    const auto row = std::ranges::find(actions, PendingAction(number), &Action::action);
    return row == std::end(actions) ? nullptr : row;
}

// As a message, for the recorder.
void sendCommand(CommandId id) { mainWindowProc({.id = WM_COMMAND, .wParam = int(id)}); }

void runAction(int number) {
    if (number >= firstMenuCommand)
        return sendCommand(CommandId((number - firstMenuCommand) % (highestCommandId + 1)));
    if (const Action* action = findAction(number))
        action->command ? sendCommand(*action->command) : action->run();
}

// In time with the pictures.
void moveByHeldKeys() {
    panByHeldKeys();
    nudgeCurrentBoneByKeys();
}

// A command may ask for another one, which also runs now.
void runPendingCommand() {
    while (editor.pendingCommand >= 0) runAction(std::exchange(editor.pendingCommand, noCommand));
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

bool mustGoOn() {
    return editor.paintRequested || editor.pendingCommand >= 0 || editor.mouseButtonState ||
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
}

bool runLoopTurn(std::chrono::milliseconds longestWait) {
    // What a message has changed is looked at once more before the program sleeps.
    static bool sawMessage = true;
    const bool goOn = sawMessage || mustGoOn();
    const auto message =
        takeMessage(goOn ? std::chrono::milliseconds(1) : untilMessageEnds(longestWait));
    sawMessage = message.has_value();
    if (message && message->id == WM_QUIT) return false;
    if (message) handOn(*message);

    // Paints come by themselves and are no reason to wait, and the next key must find this one
    // done.
    if (message && message->id == WM_KEYDOWN) runPendingCommand();
    if (!message || message->id == WM_PAINT) {
        runPendingCommand();
        autoBackupScene();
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
