// How large one mesh may become.
#pragma once

#include <cstddef>

#include "platform/result.h"

namespace korvane {

constexpr size_t maxMeshVertices = 900'000;
constexpr size_t maxMeshFaces = 300'000;

// An operation asks before it writes or allocates anything.
inline Result<void> checkMeshSize(size_t vertices, size_t faces) {
    if (vertices <= maxMeshVertices && faces <= maxMeshFaces) return {};
    return refused("You can not apply such a tranformation on the object without overpassing "
                   "face and vertex limitation.");
}

} // namespace korvane
