// Copies some of an object's faces, with the vertices and morph frames that they use.
#pragma once

#include "core/object.h"

namespace korvane {

Object duplicateTaggedFaces(const Object& source, uint32_t tag);

// --- For programs on the engine. The modeller calls none of these. ---

// The faces of a texture; for a negative `selector` all others: t and -1 - t together give every
// face once.
Object duplicateFacesByTexture(const Object& source, int32_t selector);

// A second set of faces and vertices looks the other way, behind each face its own. Without the
// morph frames.
Object duplicateObjectDoubleSided(const Object& source);

} // namespace korvane
