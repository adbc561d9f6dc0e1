// How large one mesh may become.
#pragma once

#include <cstddef>

#include "platform/result.h"

namespace korvane {

constexpr size_t maxMeshVertices = 900'000;
constexpr size_t maxMeshFaces = 300'000;

// What every limit of the scene is refused with.
inline Refusal transformRefused() {
    return refused("You can not apply such a tranformation on the object without overpassing "
                   "face and vertex limitation.");
}

// An operation asks before it writes or allocates anything.
inline Result<void> checkMeshSize(size_t vertices, size_t faces) {
    if (vertices <= maxMeshVertices && faces <= maxMeshFaces) return {};
    return transformRefused();
}

} // namespace korvane
