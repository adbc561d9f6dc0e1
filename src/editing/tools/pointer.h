// Tells presses, drags and clicks apart, for the one tool that owns the mouse.
#pragma once

#include "editor/editor_state.h"

namespace korvane {

enum class Gesture {
    none, // the button is up, or went down outside the view
    press,
    drag,    // every turn while it is held, also without a move
    click,   // let go before the pointer has gone far
    release, // let go after that
};

inline bool isHeld(Gesture gesture) {
    return gesture == Gesture::press || gesture == Gesture::drag;
}
inline bool isLetGo(Gesture gesture) {
    return gesture == Gesture::click || gesture == Gesture::release;
}

struct PointerTurn {
    Gesture left = Gesture::none, right = Gesture::none; // the right one never clicks
    PixelPoint at{};
    PixelPoint moved{}; // since the last turn

    bool hasMoved() const { return moved.x != 0 || moved.y != 0; }
};

// Once in each turn of the main loop.
PointerTurn readPointer();

// Turns the camera by the move, when it was made with that button down.
void orbitByDrag(const PointerTurn& pointer, Gesture button);

// A band starts at a press of the left button and follows the pointer. The second gives true, and
// ends the band, in the turn in which that button is let go.
void startRubberBand(const PointerTurn& pointer, RubberBand kind);
bool followRubberBand(const PointerTurn& pointer);

} // namespace korvane
