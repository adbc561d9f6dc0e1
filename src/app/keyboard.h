// The keys of the editor.
#pragma once

#include "platform/window.h"

namespace korvane {

// Runs before every message is handled.
void handleKeys(const Message& message);

// Page Up, Page Down and the arrows move what the camera looks at. Runs before every picture.
void panByHeldKeys();
bool isPanKeyHeld();

// Plays what was recorded between two presses of S, when M was pressed.
void replayMessages();

} // namespace korvane
