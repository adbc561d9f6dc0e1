#include "editing/view_edit_tool.h"

#include <algorithm>
#include <cstdlib>

#include "editing/journal.h"
#include "editing/pick_object.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr int anglePerPixel = 4;

// A hand moves a little while it clicks.
constexpr int clickTolerance = 10;

int lastX, lastY;

void orbitByDrag() {
    const int dx = editor.viewMouseX - lastX, dy = editor.viewMouseY - lastY;
    if (dx == 0 && dy == 0) return;
    lastX = editor.viewMouseX;
    lastY = editor.viewMouseY;
    editor.cameraYaw += anglePerPixel * dx;
    editor.cameraPitch += anglePerPixel * dy;
    editor.paintRequested = true;

    int& left = editor.selectionRectState.clickCountdown;
    left = std::max(0, left - std::abs(dx) - std::abs(dy));
}

// The object that was current becomes the second one, and a click beside all objects leaves it
// alone.
void selectObjectUnderCursor() {
    editor.secondObjectIndex = editor.currentObjectIndex;
    editor.paintRequested = true;
    const auto picked = pickAnyObjectUnderCursor();
    if (!picked) return;
    if (picked->added != editor.addedObjectMode) editor.secondObjectIndex = picked->number;
    editor.addedObjectMode = picked->added;
    editor.currentObjectIndex = picked->number;
    editor.objectInfoRequest = true;
}

} // namespace

void runViewEditTool() {
    if (!editor.interactionsEnabled) return;
    auto& [pressed, clickCountdown] = editor.selectionRectState;
    if (editor.mouseButtonState && !pressed && editor.mousePressArea == areaView) {
        pressed = true;
        clickCountdown = clickTolerance;
        lastX = editor.viewMouseX;
        lastY = editor.viewMouseY;
    }
    if (!pressed) return;
    orbitByDrag();
    if (editor.mouseButtonState) return;
    pressed = false;
    if (clickCountdown == 0) return;
    selectObjectUnderCursor();
    recordSelection();
}

} // namespace korvane
