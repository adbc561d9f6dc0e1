#include "editing/tools/pointer.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace korvane {
namespace {

constexpr int anglePerPixel = 4;

// A hand moves a little while it clicks.
constexpr int clickTolerance = 10;

Gesture follow(bool& pressed, bool isDown, CursorArea pressArea) {
    const bool held = isDown && pressArea == areaView;
    if (std::exchange(pressed, held)) return held ? Gesture::drag : Gesture::release;
    return held ? Gesture::press : Gesture::none;
}

} // namespace

PointerTurn readPointer() {
    SelectionRectState& state = editor.selectionRectState;
    const PixelPoint at{editor.viewMouseX, editor.viewMouseY};
    const PixelPoint last = std::exchange(editor.lastCursor, at);
    PointerTurn pointer{follow(state.pressed, editor.mouseButtonState, editor.mousePressArea),
                        follow(state.rightPressed, editor.viewMouseMode, editor.rightPressArea),
                        at,
                        {at.x - last.x, at.y - last.y}};

    const int way = std::abs(pointer.moved.x) + std::abs(pointer.moved.y);
    state.clickCountdown =
        pointer.left == Gesture::press ? clickTolerance : std::max(0, state.clickCountdown - way);
    if (pointer.left == Gesture::release && state.clickCountdown > 0) pointer.left = Gesture::click;
    return pointer;
}

void orbitByDrag(const PointerTurn& pointer, Gesture button) {
    if (button == Gesture::none || button == Gesture::press || !pointer.hasMoved()) return;
    editor.cameraYaw += anglePerPixel * pointer.moved.x;
    editor.cameraPitch += anglePerPixel * pointer.moved.y;
    editor.paintRequested = true;
}

void startRubberBand(const PointerTurn& pointer, RubberBand kind) {
    editor.rubberBand = kind;
    editor.rubberBandStart = pointer.at;
}

bool followRubberBand(const PointerTurn& pointer) {
    if (pointer.hasMoved() || !isHeld(pointer.left)) editor.paintRequested = true;
    if (!isHeld(pointer.left)) editor.rubberBand = RubberBand::none;
    return isLetGo(pointer.left);
}

} // namespace korvane
