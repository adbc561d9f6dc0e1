// The scene as it is edited: every object by itself or all in their light, and what the editor says
// about it.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Wants projection and view, and objects that are ready for the view. The picture for the glow is
// no `mainPass`: it lacks marks and texts, the mirrors of exteriors and carried lights.
void drawEditorView(Scene& scene, bool mainPass = true);

} // namespace korvane
