// The 41 buttons under the menu.
#pragma once

#include <vector>

#include "platform/toolbar.h"

namespace korvane {

std::vector<ToolbarButton> toolbarButtons();

// Which buttons can be used now, and which modes are on. Runs at every paint.
void refreshToolbarButtonStates(Toolbar& toolbar);

} // namespace korvane
