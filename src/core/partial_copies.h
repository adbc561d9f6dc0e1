// Copies some of an object's faces, with the vertices and morph frames that they use.
#pragma once

#include "core/object.h"

namespace korvane {

Object duplicateTaggedFaces(const Object& source, uint32_t tag);

} // namespace korvane
