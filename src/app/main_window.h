// What the main window does with each message.
#pragma once

#include "platform/window.h"

namespace korvane {

inline bool firstPaintDone = false;

void mainWindowProc(const Message& message);

// Puts a new size of the window into the settings file, once the user has found it.
void saveWindowSize();

} // namespace korvane
