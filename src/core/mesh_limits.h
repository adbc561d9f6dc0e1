// How large one mesh may become, and what it takes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/result.h"

namespace korvane {

struct Object;

constexpr size_t maxMeshVertices = 900'000;
constexpr size_t maxMeshFaces = 300'000;

// Far beyond any level, and small enough that normals can be made of it. Files keep no larger one.
constexpr float largestCoordinate = 1e9f;

// What every limit of the scene is refused with. `limit` is a sentence that tells which one.
inline Refusal transformRefused(const std::string& limit) {
    return refused("You can not apply such a tranformation on the object without overpassing "
                   "face and vertex limitation.\n" +
                   limit);
}

// An operation asks before it writes or allocates anything.
inline Result<void> checkMeshSize(size_t vertices, size_t faces) {
    if (vertices <= maxMeshVertices && faces <= maxMeshFaces) return {};
    return transformRefused(faces > maxMeshFaces
                                ? "An object can have " + std::to_string(maxMeshFaces) + " faces."
                                : "An object can have " + std::to_string(maxMeshVertices) +
                                      " vertices.");
}

// The bytes of its vertices, faces and morph frames.
uint64_t memoryOfMesh(const Object& object);

} // namespace korvane
