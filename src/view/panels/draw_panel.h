// One panel as it looks in the panel column.
#pragma once

#include "view/panels/panel.h"
#include "view/panels/panel_picture.h"

namespace korvane {

// Adds the panel to the picture. `top` is where it begins and `width` that of the column, in
// pixels; the result is the top of the next panel. `fadeTime` moves a panel that is opening or
// closing.
float drawPanel(PanelPicture& picture, Panel& panel, float width, float top, int modeMask,
                float fadeTime);

constexpr float closedPanelHeight = 38;

// Down to the top of the next panel, when it has opened or closed.
float panelHeight(const Panel& panel);

} // namespace korvane
