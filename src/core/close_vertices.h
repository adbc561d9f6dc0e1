// Thins out a mesh where its faces are very small.
#pragma once

#include "core/object.h"

namespace korvane {

// Collapses faces to their middle as long as there is one with at least two edges shorter than
// `distance`, always the first in the list; borders never change. Returns how many, 0 when the
// object has stayed as it was.
uint32_t mergeCloseVertices(Object& object, float distance);

} // namespace korvane
