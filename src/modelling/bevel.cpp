#include "modelling/bevel.h"

#include <algorithm>

#include "core/edge_map.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

constexpr float inset = 0.05f; // of the length of an edge
constexpr float depth = 0.1f;

constexpr int blockSize = 5;

// The new vertices of one edge P-Q: two on the edge, one near the third corner R, and P and Q once
// more. An edge between two bevelled faces sinks.
void appendBlock(const Object& source, const Face& face, int edge, bool sinks,
                 std::vector<Vertex>& vertices) {
    const Vertex& p = source.corner(face, edge);
    const Vertex& q = source.corner(face, (edge + 1) % 3);
    const Vertex& r = source.corner(face, (edge + 2) % 3);
    const Vec3 along = q.localPosition - p.localPosition;
    const float sinking = sinks ? depth : 0;
    const auto append = [&](const Vertex& like, Vec3 position) {
        vertices.push_back(like);
        vertices.back().localPosition = position;
    };
    append(p, p.localPosition + inset * along - sinking * p.normal);
    append(q, q.localPosition - inset * along - sinking * q.normal);
    append(r, (1 - 2 * inset) * r.localPosition + inset * (p.localPosition + q.localPosition) -
                  depth * face.normal);
    append(p, p.localPosition);
    append(q, q.localPosition);
}

// Entry 5 · k + i is vertex i in the block of edge k.
constexpr std::array<Triangle, 13> bevelledFace{{
    {2, 7, 12}, // the inner face
    {0, 1, 7},
    {1, 12, 7}, // the strip along a-b
    {5, 6, 12},
    {6, 2, 12}, // along b-c
    {10, 11, 2},
    {11, 7, 2}, // along c-a
    {8, 5, 12},
    {1, 4, 12}, // the fan at b
    {3, 0, 7},
    {11, 14, 7}, // at a
    {13, 10, 2},
    {6, 9, 2}, // at c
}};

} // namespace

Result<Object> bevelObject(Object& source) {
    const auto isBevelled = [](const Face& face) { return face.tag == 1; };
    if (std::none_of(source.faces.begin(), source.faces.end(), isBevelled))
        setAllFaceTags(source, 1);
    std::vector<Triangle> bevelled;
    for (const Face& face : source.faces)
        if (isBevelled(face)) bevelled.push_back(face.indices);
    const size_t vertexCount = source.vertices.size() + 3 * blockSize * bevelled.size();
    const size_t faceCount = source.faces.size() + (bevelledFace.size() - 1) * bevelled.size();
    if (auto fits = checkMeshSize(vertexCount, faceCount); !fits) return fits.refusal();

    Object result;
    copyObjectState(source, result);
    result.vertices.reserve(vertexCount);
    result.vertices = source.vertices;
    result.faces.reserve(faceCount);
    const EdgeMap edges(bevelled);
    for (const Face& face : source.faces) {
        Face piece;
        piece.colour = face.colour;
        if (!isBevelled(face)) {
            piece.indices = face.indices;
            result.faces.push_back(piece);
            continue;
        }
        const uint32_t block = result.vertexCount();
        for (int edge = 0; edge < 3; ++edge) {
            const uint32_t p = face.indices[edge], q = face.indices[(edge + 1) % 3];
            const bool sinks = edges.facesWith(p, q).size() <= edges.facesWith(q, p).size();
            appendBlock(source, face, edge, sinks, result.vertices);
        }
        for (const Triangle& corners : bevelledFace) {
            for (int k = 0; k < 3; ++k) piece.indices[k] = block + corners[k];
            result.faces.push_back(piece);
        }
    }
    computeObjectNormals(result);
    resetObjectTagsAndTextures(result);
    applyPlanarMapping(result);
    return result;
}

} // namespace korvane
