#include "core/partial_copies.h"

#include "core/normals.h"

namespace korvane {
namespace {

template <class Takes>
Object duplicateFaces(const Object& source, Takes takes) {
    constexpr uint32_t unused = ~0u;
    Object result;
    copyObjectState(source, result);
    for (const MorphFrame& frame : source.morphFrames)
        result.morphFrames.push_back({frame.name, {}});

    std::vector<uint32_t> newIndex(source.vertices.size(), unused);
    for (const Face& face : source.faces) {
        if (!takes(face)) continue;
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

} // namespace

Object duplicateTaggedFaces(const Object& source, uint32_t tag) {
    return duplicateFaces(source, [&](const Face& face) { return face.tag == tag; });
}

Object duplicateFacesByTexture(const Object& source, int32_t selector) {
    return duplicateFaces(source, [&](const Face& face) {
        return selector >= 0 ? face.texture == selector : face.texture != -1 - selector;
    });
}

Object duplicateObjectDoubleSided(const Object& source) {
    const uint32_t n = source.vertexCount();
    Object copy;
    copyObjectState(source, copy);
    copy.vertices.reserve(2 * size_t(n));
    copy.vertices = source.vertices;
    copy.vertices.insert(copy.vertices.end(), source.vertices.begin(), source.vertices.end());
    copy.faces.reserve(2 * source.faces.size());
    for (Face face : source.faces) {
        face.neighbours = Face().neighbours;
        copy.faces.push_back(face);
        const auto [a, b, c] = face.indices;
        face.indices = {a + n, c + n, b + n};
        std::swap(face.cornerUv[1], face.cornerUv[2]);
        copy.faces.push_back(face);
    }
    computeObjectNormals(copy);
    return copy;
}

} // namespace korvane
