// The "User options" window: all panels below each other, and what the pointer does there.
#pragma once

#include "view/panels/panel.h"

namespace korvane {

// The state of the editor, as the masks of panel rows know it.
int panelModeMask();

// Acts on the pointer when it is over the column, and draws the panels. Commands are not run here:
// they wait in `editor.pendingCommand`.
void paintPanelColumn();

// By pixels, downwards. It ends where the last panel is in sight.
void scrollPanelColumn(float distance);

// A panel opens or closes, or a button comes up again: the next paint must come by itself.
bool panelsAreMoving();

} // namespace korvane
