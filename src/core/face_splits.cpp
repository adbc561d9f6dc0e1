#include "core/face_splits.h"

#include <algorithm>
#include <cmath>

#include "core/cell_table.h"
#include "core/mesh_limits.h"
#include "core/precision.h"

namespace korvane {
namespace {

// Rows of faces or vertices, one for each part.
struct Parts {
    std::vector<uint32_t> starts{0};
    std::vector<uint32_t> members;

    size_t size() const { return starts.size() - 1; }
    void endRow() { starts.push_back(uint32_t(members.size())); }
    std::span<const uint32_t> row(size_t part) const {
        return std::span(members).subspan(starts[part], starts[part + 1] - starts[part]);
    }
};

// The lowest face without a part opens one and takes all faces of its plane that are still free.
// Normals and offsets form a grid of four dimensions, so that only near planes are compared.
Parts findPlanes(const Object& object) {
    const float cosine = 1 - precision.distanceEpsilon;
    const auto planeOf = [&](size_t f) -> CellTable<4>::Place {
        const Face& face = object.faces[f];
        const Vec3 n = face.normal;
        return {n.x, n.y, n.z, dotVec3(object.corner(face, 0).localPosition, n)};
    };
    // Of two unit vectors with that cosine; the rest covers their rounding.
    const float apart = std::sqrt(2 * precision.distanceEpsilon + 2e-6f);
    const CellTable<4> planes(object.faces.size(), {apart, apart, apart, precision.weldEpsilon},
                              planeOf);
    Parts parts;
    std::vector<bool> isTaken(object.faces.size());
    for (uint32_t seed = 0; seed < object.faceCount(); ++seed) {
        if (isTaken[seed]) continue;
        isTaken[seed] = true;
        parts.members.push_back(seed);
        const auto plane = planeOf(seed);
        const Vec3 normal = object.faces[seed].normal;
        const auto takeNear = [&](std::span<const CellTable<4>::Item> items) {
            for (const auto& [other, face] : items) {
                if (isTaken[face] || !(dotVec3(normal, {other[0], other[1], other[2]}) > cosine) ||
                    !(std::abs(plane[3] - other[3]) < precision.weldEpsilon))
                    continue;
                isTaken[face] = true;
                parts.members.push_back(face);
            }
        };
        // A collapsed face has no normal and is alone, however many lie in its cell.
        if (dotVec3(normal, normal) > 0.5f) planes.visitNear(plane, takeNear);
        std::sort(parts.members.begin() + parts.starts.back(), parts.members.end());
        parts.endRow();
    }
    return parts;
}

// The vertices that the faces of each part use, in index order.
Parts findVertices(const Object& object, const Parts& faces) {
    Parts vertices;
    for (size_t part = 0; part < faces.size(); ++part) {
        auto& members = vertices.members;
        for (const uint32_t face : faces.row(part))
            members.insert(members.end(), object.faces[face].indices.begin(),
                           object.faces[face].indices.end());
        const auto start = members.begin() + vertices.starts.back();
        std::sort(start, members.end());
        members.erase(std::unique(start, members.end()), members.end());
        vertices.endRow();
    }
    return vertices;
}

// `finish` is called with the new vertices of each part.
template <class Finish>
Result<void> appendParts(VertexFacePool& pool, const Object& object, const Parts& faces,
                         Finish finish) {
    const Parts vertices = findVertices(object, faces);
    if (auto fits = checkMeshSize(pool.vertices.size() + vertices.members.size(),
                                  pool.faces.size() + faces.members.size());
        !fits)
        return fits;
    std::vector<uint32_t> newIndex(object.vertices.size());
    for (size_t part = 0; part < faces.size(); ++part) {
        const size_t first = pool.vertices.size();
        for (const uint32_t vertex : vertices.row(part)) {
            newIndex[vertex] = uint32_t(pool.vertices.size());
            pool.vertices.push_back(copyVertexForPool(object.vertices[vertex]));
        }
        finish(std::span(pool.vertices).subspan(first));
        for (const uint32_t source : faces.row(part)) {
            Face face = object.faces[source];
            for (uint32_t& index : face.indices) index = newIndex[index];
            face.group = uint16_t(part + 1);
            pool.faces.push_back(face);
        }
    }
    return {};
}

} // namespace

Result<void> splitObjectIntoPlanarGroups(const Object& object, VertexFacePool& pool) {
    return appendParts(pool, object, findPlanes(object), [](std::span<Vertex>) {});
}

Result<void> splitFacesWithRebasedUvs(VertexFacePool& pool, const Object& object) {
    Parts faces;
    for (uint32_t face = 0; face < object.faceCount(); ++face) {
        faces.members.push_back(face);
        faces.endRow();
    }
    return appendParts(pool, object, faces, [](std::span<Vertex> vertices) {
        Vec2 lowest = vertices[0].uv;
        for (const Vertex& vertex : vertices)
            lowest = {std::min(lowest.x, vertex.uv.x), std::min(lowest.y, vertex.uv.y)};
        const Vec2 shift{std::trunc(lowest.x) + 1, std::trunc(lowest.y) + 1};
        for (Vertex& vertex : vertices) vertex.uv = vertex.uv - shift;
    });
}

} // namespace korvane
