// What the editor's view draws of each object: its mesh with a simple shading, in the colour that
// tells how it is selected.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Builds the buffers anew of objects that are `changed`, or selected otherwise than before. Whoever
// changes the mesh, the textures, the kind or the placement of an object sets `changed`.
void refreshObjectsForView(Scene& scene);

// Names are shown in lists and files of 15 plain characters; an object with any other one is called
// OBJ or ADD.
void sanitizeWorldObjectName(Object& object);
void sanitizeAddedObjectName(Object& object);

} // namespace korvane
