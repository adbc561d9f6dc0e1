#include "core/weld_map.h"

namespace korvane {

Object mergeVertices(const Object& source, const WeldMap& weld, CollapsedFaces collapsed) {
    Object result;
    copyObjectState(source, result);
    std::vector<uint32_t> newIndex(weld.size());
    uint32_t kept = 0;
    for (uint32_t i = 0; i < weld.size(); ++i)
        newIndex[i] = weld[i] == i ? kept++ : newIndex[weld[i]];
    result.vertices.reserve(kept);
    for (uint32_t i = 0; i < weld.size(); ++i)
        if (weld[i] == i) result.vertices.push_back(source.vertices[i]);
    for (const MorphFrame& frame : source.morphFrames) {
        result.morphFrames.push_back({frame.name, {}});
        for (uint32_t i = 0; i < weld.size(); ++i)
            if (weld[i] == i) result.morphFrames.back().vertices.push_back(frame.vertices[i]);
    }
    result.faces.reserve(source.faces.size());
    for (Face face : source.faces) {
        for (uint32_t& index : face.indices) index = newIndex[index];
        const auto [a, b, c] = face.indices;
        const int equalPairs = (a == b) + (b == c) + (c == a);
        const bool drops =
            collapsed == CollapsedFaces::withEqualCorners ? equalPairs == 3 : equalPairs > 0;
        if (drops) continue;
        face.neighbours = Face().neighbours;
        result.faces.push_back(face);
    }
    return result;
}

} // namespace korvane
