// What the main window does with each message.
#pragma once

#include "platform/window.h"

namespace korvane {

// A window that is not ready yet is not painted.
inline bool startupComplete = false;
inline bool firstPaintDone = false;

void mainWindowProc(const Message& message);

} // namespace korvane
