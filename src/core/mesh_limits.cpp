#include "core/mesh_limits.h"

#include "core/object.h"

namespace korvane {

uint64_t memoryOfMesh(const Object& object) {
    uint64_t bytes = object.vertices.size() * sizeof(Vertex) + object.faces.size() * sizeof(Face);
    for (const MorphFrame& frame : object.morphFrames)
        bytes += frame.vertices.size() * sizeof(MorphVertex);
    return bytes + (object.shadowMesh ? memoryOfMesh(*object.shadowMesh) : 0);
}

} // namespace korvane
