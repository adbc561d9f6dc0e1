// For who draws without end before a picture is shown.
#pragma once

namespace korvane {

// Drawings wait for the graphics card. Without this they would fill the memory, and hold up the
// program when it wants to stop. Waits for all that were asked for before the last call.
void awaitOlderDrawings();

} // namespace korvane
