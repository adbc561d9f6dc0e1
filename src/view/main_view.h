// The whole picture of the main window: the side panels and the 3D view.
#pragma once

namespace korvane {

void paintMainView();

} // namespace korvane
