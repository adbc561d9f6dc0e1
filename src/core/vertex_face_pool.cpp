#include "core/vertex_face_pool.h"

#include <utility>

#include "core/mesh_limits.h"

namespace korvane {
namespace {

Face copyFaceForPool(const Face& source) {
    Face face;
    face.indices = source.indices;
    face.normal = source.normal;
    face.cornerUv = source.cornerUv;
    face.colour = source.colour;
    face.tag = source.tag;
    face.texture = source.texture;
    face.texture2 = source.texture2;
    face.selectMark = source.selectMark;
    return face;
}

// `adaptVertex` and `adaptFace` finish the copy of a record: (copy, source).
template <class AdaptVertex, class AdaptFace>
Result<void> append(VertexFacePool& pool, const Object& object, AdaptVertex adaptVertex,
                    AdaptFace adaptFace) {
    const size_t offset = pool.vertices.size();
    if (auto fits =
            checkMeshSize(offset + object.vertices.size(), pool.faces.size() + object.faces.size());
        !fits)
        return fits;
    for (const Vertex& source : object.vertices) {
        Vertex vertex = copyVertexForPool(source);
        adaptVertex(vertex, source);
        pool.vertices.push_back(vertex);
    }
    for (const Face& source : object.faces) {
        Face face = copyFaceForPool(source);
        for (uint32_t& index : face.indices) index += uint32_t(offset);
        adaptFace(face, source);
        pool.faces.push_back(face);
    }
    return {};
}

} // namespace

Vertex copyVertexForPool(const Vertex& source) {
    Vertex vertex;
    vertex.localPosition = source.localPosition;
    vertex.normal = source.normal;
    vertex.uv = source.uv;
    vertex.lightmapUv = source.lightmapUv;
    vertex.colour = source.colour;
    vertex.boneWeights = source.boneWeights;
    vertex.boneIndices = source.boneIndices;
    return vertex;
}

Result<void> appendObjectToPoolLocal(VertexFacePool& pool, const Object& object) {
    return append(
        pool, object, [](Vertex&, const Vertex&) {}, [](Face&, const Face&) {});
}

Result<void> appendObjectToPoolWorld(VertexFacePool& pool, const Object& object) {
    return append(
        pool, object,
        [](Vertex& vertex, const Vertex& source) {
            vertex.localPosition = source.worldPosition;
            vertex.normal = source.worldNormal;
        },
        [](Face& face, const Face& source) {
            face.normal = source.worldNormal;
            face.group = source.group;
            face.lightmap = source.lightmap;
            face.lightmapCell = source.lightmapCell;
        });
}

Result<void> appendObjectToPoolInverted(VertexFacePool& pool, const Object& object) {
    return append(
        pool, object, [](Vertex& vertex, const Vertex&) { vertex.normal = -vertex.normal; },
        [](Face& face, const Face&) {
            face.normal = -face.normal;
            std::swap(face.indices[1], face.indices[2]);
            std::swap(face.cornerUv[1], face.cornerUv[2]);
        });
}

Object createObjectFromPool(const VertexFacePool& pool) {
    Object object;
    object.vertices = pool.vertices;
    object.faces = pool.faces;
    return object;
}

} // namespace korvane
