// What an open mesh takes for its inside where it has no faces to tell: the half-spaces behind
// them.
#pragma once

#include "modelling/solid_mesh.h"
#include "modelling/solid_tree.h"

namespace korvane {

// The tree holds within `where`. Of a knife all faces count; of a solid with holes only those in
// that box and around the holes that it touches, since the time grows with their square.
Result<SolidTree> buildHalfSpaces(const SolidMesh& mesh, const Box3& where);

} // namespace korvane
