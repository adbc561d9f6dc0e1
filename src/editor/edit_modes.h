// The modes decide what the mouse does in the view. Each has a row in the table of edit_modes.cpp,
// which commands, toolbar, keys and menus ask.
#pragma once

#include <cstdint>

namespace korvane {

enum class EditMode : uint8_t {
    faceCreation,
    vertexSelection,
    faceSelection,
    multipleSelection,
    addedObjects,
    vegetals,
    vegetalPosing,
    addedPosing,
    lights,
    lightPosing,
    bones,
    painting,
    mapping,
    curve,
    stretch,
    count,
};

bool isOn(EditMode mode);

// Whether the modes that are on let a command switch it. Nearly all can always be left.
bool canToggle(EditMode mode);

// The toolbar offers fewer combinations than the commands know.
bool isOffered(EditMode mode);

void switchMode(EditMode mode, bool on); // as it is, without a question

// What some modes shut out while they are on.
enum class ModeUse : uint8_t {
    popupMenu,      // by a click of the right button
    playKey,        // the panel starts a play in any mode
    chosenByKeys,   // another current object
    stepButtons,    // moves, turns and sizes by the toolbar
    lightingButton, // shows the lit scene
};
bool modesAllow(ModeUse use);

const char* shownModeName(); // for the panels; null in the plain mode

// Back to the plain mode, in which a click selects a world object.
void resetEditModes();

// What was painted is stored, and can no longer be taken back.
void leavePaintingMode();

// They take the editor to another list, and back to the selection that the world objects had.
void setAddedObjectMode(bool on);
void setVegetalEditMode(bool on);

void deselectAllObjects(); // of a multiple selection, in both lists

// Drops whatever the mouse has begun in the view. A button that is still held there counts as let
// go, and makes no click. What a tool keeps for itself is a `ToolState`.
void endDrags();

} // namespace korvane
