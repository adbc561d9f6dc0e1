#include "modelling/separate_regions.h"

#include <algorithm>

#include "core/normals.h"
#include "modelling/flat_regions.h"

namespace korvane {

Object separateCoplanarRegions(const Object& source) {
    const WeldedMesh mesh(source, 0);
    const FlatRegions flat(source, mesh, {});
    Object result;
    copyObjectState(source, result);
    result.faces.reserve(source.faces.size());
    std::vector<uint32_t> vertices, newIndex(source.vertices.size());
    uint32_t tag = 0;
    const auto appendRegion = [&](const std::vector<uint32_t>& faces) {
        vertices.clear();
        for (const uint32_t face : faces)
            for (const uint32_t vertex : source.faces[face].indices) vertices.push_back(vertex);
        std::sort(vertices.begin(), vertices.end());
        vertices.erase(std::unique(vertices.begin(), vertices.end()), vertices.end());
        for (const uint32_t vertex : vertices) {
            newIndex[vertex] = result.vertexCount();
            result.vertices.push_back(source.vertices[vertex]);
        }
        ++tag;
        for (const uint32_t number : faces) {
            Face face = source.faces[number];
            for (uint32_t& index : face.indices) index = newIndex[index];
            face.tag = tag;
            result.faces.push_back(face);
        }
    };

    std::vector<bool> isInRegion(source.faces.size());
    for (uint32_t region = 0; region < flat.count(); ++region) {
        std::vector<uint32_t> faces;
        for (const uint32_t face : flat.facesOf(region)) {
            faces.push_back(mesh.sources[face]);
            isInRegion[faces.back()] = true;
        }
        appendRegion(faces);
    }
    // Faces that have collapsed and lie beside no other.
    for (uint32_t face = 0; face < source.faceCount(); ++face)
        if (!isInRegion[face]) appendRegion({face});
    computeObjectNormals(result);
    return result;
}

} // namespace korvane
