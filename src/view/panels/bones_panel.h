// The rows of the panel "Bones Edit" that show the editor's state, or set it.
#pragma once

#include "view/panels/panel.h"

namespace korvane {

// Before the pointer works on the panel, and after it.
void showBonesPanelState();
void readBonesPanelState();

} // namespace korvane
