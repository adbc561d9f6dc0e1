// What the main window does with each message.
#pragma once

#include "platform/window.h"

namespace korvane {

inline bool firstPaintDone = false;

void mainWindowProc(const Message& message);

} // namespace korvane
