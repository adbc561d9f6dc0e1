// The commands of the modeller: one row for each, whichever menu, button, key or panel starts it.
#pragma once

#include <span>
#include <string>

#include "editing/undo.h"
#include "editor/command_ids.h"
#include "platform/result.h"

namespace korvane {

struct Command {
    CommandId id;
    const char* caption;                 // of the menu item, or the tip of the toolbar button
    const char* shortcut = nullptr;      // the key, as menus show it
    const char* transformText = nullptr; // shown over the view when the command runs
    const char* doneText = nullptr;      // the same, but only when it has acted
    const char* action = nullptr;        // of those that edit the scene: the action list's label
    const char* macroWord = nullptr;     // its line in the journal, unless it writes one itself

    // The reason of a refusal is shown to the user; one without a reason is a command that was
    // cancelled or had nothing to work on. Only "Intersection" has no function.
    Result<void> (*run)() = nullptr;
};

std::span<const Command> allCommands();
const Command* findCommand(CommandId id);

// Runs a command as one undo step. Ids without a row do nothing.
void runCommand(CommandId id);

// The same for an edit that is no command: refused during a play, and the reason of a refusal is
// shown.
void runEdit(const std::string& label, const SceneEdit& edit);

// Has the main loop run the command when it is idle.
void postCommand(CommandId id);

} // namespace korvane
