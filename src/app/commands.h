// The commands of the modeller: one row for each, whichever menu, button, key or panel starts it.
#pragma once

#include <string>

namespace korvane {

// What an undo step of the command must keep.
enum class UndoGroup {
    none,
    objectEdit,
    creation,
    addedCreation,
    rotation,
    translation,
    convertToAdded,
    convertToWorld,
    detachFaces,
    boolean,
    deletion,
    merge,
};

struct Command {
    int id;
    const char* caption;                 // of the menu item, or the tip of the toolbar button
    const char* shortcut = nullptr;      // the key, as menus show it
    const char* transformText = nullptr; // shown over the view when the command runs
    UndoGroup undoGroup = UndoGroup::none;
    const char* macroWord = nullptr; // its line in the macro journal
    int dialog = 0;                  // what it opens
    void (*run)() = nullptr;         // or what it does; without either it is shown greyed
};

const Command* findCommand(int id);

// Menus, toolbar and panels show everything else greyed.
bool canRunCommand(int id);

// Runs a command, or tells the user that it is not there yet. Ids without a row do nothing: they
// belong to the titles inside the menus.
void runCommand(int id);

// Has the main loop run the command when it is idle.
void postCommand(int id);

} // namespace korvane
