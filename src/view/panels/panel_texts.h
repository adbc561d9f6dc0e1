// The lines of the built-in panels that tell the state of the editor.
#pragma once

namespace korvane {

// Of the panels that are open, before they are drawn.
void formatPanelTexts();

} // namespace korvane
