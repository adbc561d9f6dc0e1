// Commands on the tagged faces or the selected vertices of the current object.
#pragma once

#include <array>

#include "editing/macro_language.h"

namespace korvane {

// The faces become a world object of their own, placed like any new one. Only one world object can
// give faces, and not all of its.
Result<void> checkDetachable();
Result<void> detachFaces();

// Goes on to the editing of vertices, with the lifted ones selected.
Result<void> extrudeFaces();

// With its last face the object goes too.
Result<void> deleteFaces();

Result<void> splitEdges();
Result<void> duplicateVertices();
Result<void> mergeVerticesToSingle();

// A new face of the current world object. The pick -1 - v is a copy of the second object's vertex
// v.
Result<void> createFace(std::array<int, 3> picks);

MacroWords faceWords();

} // namespace korvane
