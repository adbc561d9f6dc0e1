#include "core/partial_copies.h"

namespace korvane {

Object duplicateTaggedFaces(const Object& source, uint32_t tag) {
    constexpr uint32_t unused = ~0u;
    Object result;
    copyObjectState(source, result);
    for (const MorphFrame& frame : source.morphFrames)
        result.morphFrames.push_back({frame.name, {}});

    std::vector<uint32_t> newIndex(source.vertices.size(), unused);
    for (const Face& face : source.faces) {
        if (face.tag != tag) continue;
        result.faces.push_back(face);
        for (const uint32_t index : face.indices) newIndex[index] = 0;
    }
    for (uint32_t i = 0; i < source.vertexCount(); ++i) {
        if (newIndex[i] == unused) continue;
        newIndex[i] = result.vertexCount();
        result.vertices.push_back(source.vertices[i]);
        for (size_t frame = 0; frame < source.morphFrames.size(); ++frame)
            result.morphFrames[frame].vertices.push_back(source.morphFrames[frame].vertices[i]);
    }
    for (Face& face : result.faces) {
        for (uint32_t& index : face.indices) index = newIndex[index];
        face.neighbours = Face().neighbours;
    }
    return result;
}

} // namespace korvane
