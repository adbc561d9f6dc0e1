// The program between its start and its end.
#pragma once

#include <chrono>

namespace korvane {

// Returns when the user has closed the main window.
void runMainLoop();

// One message, or the work for which there is time when none comes. False when it was the last.
bool runLoopTurn(std::chrono::milliseconds longestWait);

} // namespace korvane
