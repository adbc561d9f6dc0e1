#include "modelling/bevel.h"

#include <algorithm>
#include <cfloat>

#include "core/edge_map.h"
#include "core/mesh_arrays.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/joined_mesh.h"
#include "modelling/texture_mapping.h"

namespace korvane {
namespace {

constexpr float inset = 0.05f; // of the length of an edge
constexpr float deepest = 0.1f;

constexpr int blockSize = 5;

// The new vertices of one edge P-Q: two on the edge, one near the third corner R, and P and Q once
// more.
void appendBlock(const Object& source, const Face& face, int edge, float edgeSinks, float faceSinks,
                 std::vector<Vertex>& vertices) {
    const Vertex& p = source.corner(face, edge);
    const Vertex& q = source.corner(face, (edge + 1) % 3);
    const Vertex& r = source.corner(face, (edge + 2) % 3);
    const Vec3 along = q.localPosition - p.localPosition;
    const auto append = [&](const Vertex& like, Vec3 position) {
        vertices.push_back(like);
        vertices.back().localPosition = position;
    };
    append(p, p.localPosition + inset * along - edgeSinks * p.normal);
    append(q, q.localPosition - inset * along - edgeSinks * q.normal);
    append(r, (1 - 2 * inset) * r.localPosition + inset * (p.localPosition + q.localPosition) -
                  faceSinks * face.normal);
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

// How deep each face sinks. One that is narrow for the bends around it would pass through other
// faces, so it sinks half as deep, or half of that. Steps of a hair between neighbours, which a
// later cut could take for flat, do not arise that way.
std::vector<float> findDepths(const Object& object) {
    const JoinedMesh mesh(object, precision.weldEpsilon);
    const EdgeMap edges(mesh.faces);
    const auto side = [&](const Triangle& corners, int k) {
        return object.vertices[mesh.vertexAt[corners[(k + 1) % 3]]].localPosition -
               object.vertices[mesh.vertexAt[corners[k]]].localPosition;
    };
    struct Corner {
        float shortest = FLT_MAX; // of the sides that end here
        float cosine = 1;         // of the sharpest bend along them
    };
    std::vector<Corner> corners(mesh.vertexAt.size());
    for (uint32_t i = 0; i < mesh.faces.size(); ++i) {
        for (int k = 0; k < 3; ++k) {
            const int32_t other = edges.faceAcross(i, k);
            const float cosine = other < 0 ? 1
                                           : dotVec3(object.faces[mesh.sources[i]].normal,
                                                     object.faces[mesh.sources[other]].normal);
            for (const int end : {k, (k + 1) % 3}) {
                Corner& corner = corners[mesh.faces[i][end]];
                corner.shortest = std::min(corner.shortest, lengthVec3(side(mesh.faces[i], k)));
                corner.cosine = std::min(corner.cosine, cosine);
            }
        }
    }
    std::vector<float> depths(object.faces.size(), deepest);
    for (uint32_t i = 0; i < mesh.faces.size(); ++i) {
        const Triangle& face = mesh.faces[i];
        const Vec3 a = side(face, 0), b = side(face, 1), c = side(face, 2);
        const float height =
            lengthVec3(crossVec3(a, b)) / std::max({lengthVec3(a), lengthVec3(b), lengthVec3(c)});
        float fitting = deepest;
        for (const uint32_t point : face) {
            const auto [shortest, cosine] = corners[point];
            // Up to the plane halfway between two faces; at gentle bends less, as many may meet.
            const float slope = std::sqrt(std::min(1 + cosine, 1.0f) / std::max(1 - cosine, 1e-6f));
            fitting = std::min({fitting, shortest / 4, inset * height * slope});
        }
        float& depth = depths[mesh.sources[i]];
        while (depth > fitting && depth > precision.weldEpsilon) depth /= 2;
    }
    return depths;
}

} // namespace

Result<Object> bevelObject(Object& source) {
    const auto isBevelled = [](const Face& face) { return face.tag == 1; };
    if (std::none_of(source.faces.begin(), source.faces.end(), isBevelled))
        setAllFaceTags(source, 1);
    const size_t bevelled = std::ranges::count_if(source.faces, isBevelled);
    const size_t vertexCount = source.vertices.size() + 3 * blockSize * bevelled;
    const size_t faceCount = source.faces.size() + (bevelledFace.size() - 1) * bevelled;
    if (auto fits = checkMeshSize(vertexCount, faceCount); !fits) return fits.refusal();

    Object result;
    copyObjectState(source, result);
    result.vertices.reserve(vertexCount);
    result.vertices = source.vertices;
    result.faces.reserve(faceCount);
    const EdgeMap edges(trianglesOf(source));
    std::vector<float> depths = findDepths(source);
    for (uint32_t i = 0; i < source.faceCount(); ++i)
        if (!isBevelled(source.faces[i])) depths[i] = 0;
    for (uint32_t i = 0; i < source.faceCount(); ++i) {
        const Face& face = source.faces[i];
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
            // An edge sinks as the higher of its faces, and stays where it is that of one face.
            const auto along = edges.facesWith(p, q), across = edges.facesWith(q, p);
            float edgeSinks = along.size() <= across.size() ? depths[i] : 0;
            for (const auto& faces : {along, across})
                for (const uint32_t other : faces) edgeSinks = std::min(edgeSinks, depths[other]);
            appendBlock(source, face, edge, edgeSinks, depths[i], result.vertices);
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
