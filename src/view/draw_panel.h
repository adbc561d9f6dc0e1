// Draws one panel into the panel column.
#pragma once

#include "view/panel.h"

namespace korvane {

// `top` is where the panel begins and `width` that of the column, in pixels; the result is the top
// of the next panel. `fadeTime` moves a panel that is opening or closing.
float drawPanel(Panel& panel, float width, float top, int modeMask, float fadeTime);

} // namespace korvane
