// The six scenes that were opened or saved last, in the settings and in the menu.
#pragma once

#include <string>

namespace korvane {

// Puts the path at the top, unless it is listed already.
void updateRecentFilesMenu(const std::string& path);

// 0 is the newest. An empty place opens nothing.
void openRecentFile(int place);

} // namespace korvane
