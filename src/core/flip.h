// Turns a mesh inside out: each face shows its other side.
#pragma once

#include "core/object.h"

namespace korvane {

// A copy with its normals turned too, and with its texture in place.
Object duplicateObjectFlipped(const Object& source);

// In place, with the solid that the object cuts with. The corner coordinates stay where they are,
// so that a texture that goes by them appears mirrored.
void flipObjectFaces(Object& object, bool negateNormals);

// The same for a solid alone, when somebody needs it. Null for none.
std::shared_ptr<const Solid> flippedSolid(const std::shared_ptr<const Solid>& solid);

} // namespace korvane
