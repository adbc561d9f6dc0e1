#include "modelling/round_tessellation.h"

#include <set>

#include "core/edge_list.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/tessellation.h"
#include "modelling/directed_edges.h"
#include "modelling/object_solids.h"
#include "modelling/welded_mesh.h"

namespace korvane {
namespace {

struct MovedEdge {
    uint32_t a, b;
    float length; // 0 for an edge that stays straight
};

// Where an object with a solid is open, in both directions: its neighbours end there, too, and do
// not bend along.
std::set<DirectedEdge> rimsOf(const WeldedMesh& mesh) {
    std::set<DirectedEdge> rims;
    for (const auto& [a, b] : findOpenEdges(mesh.faces, mesh.vertexAt.size()))
        rims.insert({{a, b}, {b, a}});
    return rims;
}

// The edges in the order in which the tessellation appends their midpoints.
std::vector<MovedEdge> edgesToMove(const Object& source, bool taggedOnly) {
    EdgeList edges(source.faces.size() * 3 / 2);
    std::vector<uint32_t> uses;
    for (const Face& face : source.faces) {
        if (taggedOnly && face.tag == 0) continue;
        for (int k = 0; k < 3; ++k) {
            const uint32_t edge = edges.add(face.indices[k], face.indices[(k + 1) % 3]);
            uses.resize(edges.edges().size());
            ++uses[edge];
        }
    }
    const WeldedMesh joined =
        source.solid ? WeldedMesh(source, float(roundingOf(source))) : WeldedMesh();
    const std::set<DirectedEdge> rims = rimsOf(joined);
    const auto isRim = [&](const EdgeEntry& edge) {
        return !rims.empty() && rims.contains({joined.pointOf[edge.a], joined.pointOf[edge.b]});
    };
    std::vector<MovedEdge> moved;
    moved.reserve(uses.size());
    for (const EdgeEntry& edge : edges.edges()) {
        const bool staysStraight = (taggedOnly && uses[moved.size()] == 1) || isRim(edge);
        const Vec3 along =
            source.vertices[edge.a].localPosition - source.vertices[edge.b].localPosition;
        moved.push_back({edge.a, edge.b, staysStraight ? 0 : lengthVec3(along)});
    }
    return moved;
}

// For each vertex the direction of the normals of all vertices at its place.
template <class NormalOf>
std::vector<Vec3> commonNormals(const CoincidentVertices& coincident, NormalOf normalOf) {
    std::vector<Vec3> sums(coincident.starts.size()), normals(coincident.placeOf.size());
    for (uint32_t i = 0; i < normals.size(); ++i) sums[coincident.placeOf[i]] += normalOf(i);
    for (uint32_t i = 0; i < normals.size(); ++i) {
        for (const uint32_t place : coincident.placesNear(i)) normals[i] += sums[place];
        normals[i] = normalizeVec3(normals[i]);
    }
    return normals;
}

// Moves the midpoints of `result`, which lie behind the vertices of the source. In the morph frames
// they move as far as in the mesh itself, but by the normals of the frame.
void moveMidpoints(const Object& source, const std::vector<MovedEdge>& edges,
                   const std::optional<CoincidentVertices>& coincident, float scale,
                   Object& result) {
    const auto move = [&](auto normalOf, auto moveVertex) {
        std::vector<Vec3> normals;
        if (coincident) {
            normals = commonNormals(*coincident, normalOf);
        } else {
            for (uint32_t i = 0; i < source.vertexCount(); ++i) normals.push_back(normalOf(i));
        }
        uint32_t vertex = source.vertexCount();
        for (const MovedEdge& edge : edges) {
            const Vec3 normal = (normals[edge.a] + normals[edge.b]) * 0.5f;
            moveVertex(vertex++, normal, normal * (-edge.length * scale));
        }
    };
    move([&](uint32_t i) { return source.vertices[i].normal; },
         [&](uint32_t i, Vec3 normal, Vec3 by) {
             result.vertices[i].normal = normal;
             result.vertices[i].localPosition += by;
         });
    for (size_t f = 0; f < source.morphFrames.size(); ++f)
        move([&](uint32_t i) { return source.morphFrames[f].vertices[i].normal; },
             [&](uint32_t i, Vec3 normal, Vec3 by) {
                 MorphVertex& vertex = result.morphFrames[f].vertices[i];
                 vertex.normal = normal;
                 vertex.position += by;
             });
    for (Face& face : result.faces) {
        const Vec3 a = result.corner(face, 0).localPosition;
        const Vec3 b = result.corner(face, 1).localPosition;
        const Vec3 c = result.corner(face, 2).localPosition;
        face.normal = normalizeVec3(crossVec3(c - a, b - a));
    }
}

} // namespace

Result<Object> tesselateObjectRound(const Object& source, float scale) {
    auto result = tesselateObject(source);
    if (result)
        moveMidpoints(source, edgesToMove(source, false), buildCoincidentVertexTable(source), scale,
                      *result);
    return result;
}

Result<Object> tesselateTaggedFacesRound(const Object& source, float scale) {
    Object tagged = duplicateObject(source);
    for (Face& face : tagged.faces) face.tag = face.tag != 0;
    auto result = tesselateTaggedFaces(tagged, 1);
    if (result) moveMidpoints(source, edgesToMove(source, true), {}, scale, *result);
    return result;
}

} // namespace korvane
