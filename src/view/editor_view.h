// The scene as it is edited: every object by itself, and what the editor says about it.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Wants projection and view, and objects that are ready for the view.
void drawEditorView(Scene& scene);

} // namespace korvane
