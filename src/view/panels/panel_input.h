// The pointer on one panel.
#pragma once

#include "view/panels/panel.h"

namespace korvane {

constexpr int noPanelItem = -1;

// Opens and closes the panel at its marker, keeps the look of its buttons, moves its sliders. The
// result is the code of the clicked button: its row * 256, plus 1, 2 or 3 in rows of several
// buttons. Width, top and mode are those it is drawn with.
//
// A push button answers as long as the mouse button is down: who acts on it clears
// `editor.mouseButtonState`.
int handlePanelInput(Panel& panel, float width, float top, int modeMask);

// What the dark button under the pointer waits for. Empty when there is none.
std::string whatButtonWaitsFor(const Panel& panel, float top, int modeMask);

// While the pointer is elsewhere: nothing stays lit, and pressed buttons come up.
void takePointerFromPanel(Panel& panel);

} // namespace korvane
