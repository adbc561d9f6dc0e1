// Panels that users write: each .panel file in the folder "Panels" is a script. Its OPEN builds
// the panel, its LOOP runs when a row is clicked.
#pragma once

#include "platform/result.h"
#include "view/panels/panel.h"

namespace korvane {

// Appends the panels of all files to the column. The refusal names the files that make none, and
// why.
Result<void> loadUserPanels();
void releaseUserPanels();

// `code` as handlePanelInput gives it. With several objects selected LOOP runs for each of them.
void runUserPanelItemScript(int code, Panel& panel);

// The button is up: what a script does next is a new undo step.
void endUserPanelPress();

} // namespace korvane
