// How a program is ended from outside.
#pragma once

#include <functional>

namespace korvane {

// From now on the signals by which a desktop, a terminal or the user asks a program to end come as
// a WM_QUIT with wParam 1. It ends open dialogs, and stops work as Escape does.
void heedEndSignals();

// When the display breaks off, the process ends in the middle of whatever it does, and calls this
// before. Nothing can be shown or asked any more.
inline std::function<void()> displayIsLost;

} // namespace korvane
