// Gives a face a vertex of its own where it shared one.
#pragma once

#include "core/object.h"

namespace korvane {

// Appends a copy of the vertex, with its place in every morph frame, and returns its number. The
// old numbers stay valid.
uint32_t appendVertexCopy(Object& object, uint32_t vertex);

} // namespace korvane
