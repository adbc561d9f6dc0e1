// The program between its start and its end.
#pragma once

#include <chrono>

#include "platform/window.h"

namespace korvane {

// Returns when the user has closed the main window.
void runMainLoop();

// One message, or the work for which there is time when none comes. False when it was the last.
bool runLoopTurn(std::chrono::milliseconds longestWait);

// To its window. What the held keys move goes on with each picture.
void handOn(const Message& message);

} // namespace korvane
