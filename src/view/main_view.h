// The whole picture of the main window: the side panels and the 3D view.
#pragma once

namespace korvane {

void paintMainView();

// Before the render device goes.
void releaseMainView();

} // namespace korvane
