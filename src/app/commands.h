// The commands of the modeller: one row for each, whichever menu, button, key or panel starts it.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <type_traits>

#include "editing/undo.h"
#include "editor/command_id.h"
#include "platform/result.h"

namespace korvane {

struct KeyPress {
    int key = 0;
    int held = 0; // a key that must be down with it
};

// As menus and help pages have it: "Ctrl+1". Empty for none.
std::string keyName(KeyPress press);

// A function and what it is called with: `saveScene`, or `{rotateSelection, axisX, 90}`. One that
// returns nothing cannot be refused.
class CommandFunction {
public:
    CommandFunction() = default;

    template <class Function, class... Values>
    requires std::is_invocable_v<Function, Values...> CommandFunction(Function function,
                                                                      Values... values)
        : run_([=]() -> Result<void> {
              if constexpr (std::is_void_v<std::invoke_result_t<Function, Values...>>) {
                  function(values...);
                  return {};
              } else {
                  return function(values...);
              }
          }) {}

    explicit operator bool() const { return bool(run_); }
    Result<void> operator()() const { return run_(); }

private:
    std::function<Result<void>()> run_;
};

struct Command {
    CommandId id;
    const char* caption;               // of the menu item, or the tip of the toolbar button
    KeyPress key{};                    // in keyboard.cpp stands when it works
    const char* doneText = nullptr;    // shown over the view when it has acted
    const char* notDoneText = nullptr; // shown when it had nothing to do with the selection
    const char* takes = nullptr;       // what to select first, below "There is nothing to do"
    const char* action = nullptr;      // of those that edit the scene: the action list's label
    const char* macroWord = nullptr;   // its line in the journal, unless it writes one itself
    bool needsRest = false;            // refused during a play, as all edits are
    bool endsPlay = false;             // ends a play first, in place of that

    // The reason of a refusal is shown to the user; one without a reason is a command that was
    // cancelled, or that had nothing to work on, which a text in the view tells. Only
    // "Intersection" has no function.
    CommandFunction run{};
};

std::span<const Command> allCommands();
const Command* findCommand(CommandId id);

// For menus, keys and the toolbar, which name only commands that have a row. Else the program ends
// at its start, and the message has the number.
const Command& rowOfCommand(CommandId id);

// Runs a command as one undo step. Ids without a row do nothing.
void runCommand(CommandId id);

// The same for an edit that is no command: refused during a play, and the reason of a refusal is
// shown.
void runEdit(const std::string& label, const SceneEdit& edit);

// Has the main loop run the command when it is idle.
void postCommand(CommandId id);

} // namespace korvane
