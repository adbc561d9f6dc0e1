#include "app/main_loop.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "app/commands.h"
#include "app/editor_windows.h"
#include "app/keyboard.h"
#include "dialogs/messages.h"
#include "editing/view_edit_tool.h"
#include "editor/editor_state.h"
#include "view/panels/panel_column.h"
#include "view/panels/panel_host.h"

namespace korvane {
namespace {

// Keys, panels and scripts ask for some commands by small numbers.
struct Action {
    int number, command;
};
constexpr Action actions[] = {
    {0, 40172},  {1, 40173},  {2, 40174},  {3, 40175},  {4, 40116},  {5, 346},
    {10, 40089}, {11, 486},   {12, 40165}, {13, 264},   {14, 40126}, {15, 40085},
    {16, 40150}, {17, 40034}, {18, 40035}, {19, 40119}, {20, 324},   {21, 40153},
    {22, 263},   {23, 265},   {24, 250},   {25, 40151}, {26, 40210}, {27, 519},
    {28, 297},   {29, 635},   {31, 595},   {32, 608},   {36, 629},   {37, 340},
};
constexpr int nothingToDo = 30;

int commandOfAction(int number) {
    const auto action = std::ranges::find(actions, number, &Action::number);
    return action == std::end(actions) ? noCommand : action->command;
}

void runAction(int number) {
    if (number >= firstMenuCommand) return runCommand((number - firstMenuCommand) % 65536);
    if (number == nothingToDo) return showNothingToDoMessage();
    runCommand(commandOfAction(number));
}

// A command may ask for another one, which also runs now.
void runPendingCommand() {
    while (editor.pendingCommand >= 0) runAction(std::exchange(editor.pendingCommand, noCommand));
}

bool messageShown = false; // in the last picture

// Asks for the pictures that nobody else asks for.
void animate() {
    const bool showsMessage = isViewMessageShown();
    if (showsMessage != messageShown || panelsAreMoving() || isPanKeyHeld() ||
        editor.vertexSelectionMode || editor.faceCreationMode)
        editor.paintRequested = true;
    messageShown = showsMessage;
}

bool mustGoOn() {
    return editor.paintRequested || editor.pendingCommand >= 0 || editor.mouseButtonState ||
           editor.viewMouseMode || editor.freeRotationActive || isPanKeyHeld();
}

// A message must go from the view when its time is over.
std::chrono::milliseconds untilMessageEnds(std::chrono::milliseconds longestWait) {
    using namespace std::chrono;
    if (!messageShown) return longestWait;
    const auto left = ceil<milliseconds>(editor.messageEnd - steady_clock::now());
    return std::clamp(left, milliseconds(0), longestWait);
}

} // namespace

bool panelCommandIsAvailable(int id) {
    return canRunCommand(id < firstCommandId ? commandOfAction(id) : id);
}

bool runLoopTurn(std::chrono::milliseconds longestWait) {
    // What a message has changed is looked at once more before the program sleeps.
    static bool sawMessage = true;
    const bool goOn = sawMessage || mustGoOn();
    const auto message =
        takeMessage(goOn ? std::chrono::milliseconds(1) : untilMessageEnds(longestWait));
    sawMessage = message.has_value();
    if (message && message->id == WM_QUIT) return false;
    if (message) dispatchMessage(*message);

    // Paints come by themselves and are no reason to wait.
    if (!message || message->id == WM_PAINT) runPendingCommand();

    replayMessages();
    runViewEditTool();
    animate();
    invalidateOnRequest();
    return true;
}

void runMainLoop() {
    while (runLoopTurn(noLimit)) {
    }
}

} // namespace korvane
