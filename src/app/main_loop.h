// The program between its start and its end.
#pragma once

namespace korvane {

// Returns when the user has closed the main window.
void runMainLoop();

// For the buttons of the side panels, which also know some commands by small numbers.
bool panelCommandIsAvailable(int id);

} // namespace korvane
