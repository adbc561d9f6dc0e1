// What the editor's view draws of each object: its mesh with a simple shading, in the colour that
// tells how it is selected.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Builds the buffers anew of objects that are `changed`, or selected otherwise than before. Whoever
// changes the mesh, the textures, the kind or the placement of an object sets `changed`.
void refreshObjectsForView(Scene& scene);

} // namespace korvane
