// Pictures on the buttons of panels: PNG files from the icon set that the user has chosen.
#pragma once

#include "view/panels/panel.h"

namespace korvane {

// The texture slot, or -1 when the panel has no such picture.
int findPanelIcon(const Panel& panel, std::string_view name);

// Does nothing when the panel has it. A file that cannot be read counts as absent.
void loadPanelIcon(Panel& panel, const std::string& name);

// They come back with the next drawing, from the icon set that is chosen then.
void releasePanelIconTextures(Panel& panel);

} // namespace korvane
