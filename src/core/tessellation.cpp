#include "core/tessellation.h"

#include "core/edge_map.h"
#include "core/mesh_limits.h"

namespace korvane {
namespace {

using SplitEdges = std::array<bool, 3>; // a-b, b-c, c-a
constexpr SplitEdges allEdges{true, true, true}, noEdge{};

Vertex midpoint(const Vertex& p, const Vertex& q) {
    Vertex middle = p; // a bone moves the whole edge of its first vertex
    middle.selectMark = q.selectMark ? p.selectMark : 0;
    middle.localPosition = (p.localPosition + q.localPosition) * 0.5f;
    middle.normal = (p.normal + q.normal) * 0.5f;
    middle.uv = (p.uv + q.uv) * 0.5f;
    middle.lightmapUv = (p.lightmapUv + q.lightmapUv) * 0.5f;
    for (int i = 0; i < 4; ++i) middle.colour[i] = (p.colour[i] + q.colour[i]) * 0.5f;
    return middle;
}

// A corner of a face or the middle of one of its edges.
struct Point {
    uint32_t index;
    Vec2 uv;
};

// Appends the pieces of one face, whose edge k runs from corner k and has the midpoint `middles`[k]
// where it is split.
void appendPieces(const Face& face, const SplitEdges& split, const Triangle& middles,
                  std::vector<Face>& faces) {
    const auto piece = [&](Point a, Point b, Point c) {
        Face& part = faces.emplace_back(face);
        part.indices = {a.index, b.index, c.index};
        part.cornerUv = {a.uv, b.uv, c.uv};
        part.neighbours = Face().neighbours;
        part.tag = 0;
        part.group = 0;
    };
    const auto corner = [&](int k) -> Point { return {face.indices[k % 3], face.cornerUv[k % 3]}; };
    const auto middle = [&](int k) -> Point {
        return {middles[k % 3], (corner(k).uv + corner(k + 1).uv) * 0.5f};
    };
    switch (split[0] + split[1] + split[2]) {
    case 0: piece(corner(0), corner(1), corner(2)); break;
    case 1: {
        const int k = split[0] ? 0 : split[1] ? 1 : 2;
        piece(corner(k), middle(k), corner(k + 2));
        piece(corner(k + 1), corner(k + 2), middle(k));
        break;
    }
    case 2: {
        const int k = !split[2] ? 0 : !split[0] ? 1 : 2; // the first after the whole edge
        piece(corner(k + 1), middle(k + 1), middle(k));
        piece(middle(k), middle(k + 1), corner(k + 2));
        piece(middle(k), corner(k + 2), corner(k));
        break;
    }
    default:
        piece(corner(0), middle(0), middle(2));
        piece(middle(2), middle(0), middle(1));
        piece(corner(1), middle(1), middle(0));
        piece(corner(2), middle(2), middle(1));
    }
}

// `edgesOf(face)` says which edges of a face are split. The midpoints follow the old vertices in
// the order in which the faces first meet their edges.
template <class EdgesOf>
Result<Object> splitFaces(const Object& source, EdgesOf edgesOf) {
    std::vector<SplitEdges> splits;
    splits.reserve(source.faces.size());
    size_t splitEdges = 0;
    for (const Face& face : source.faces) {
        const SplitEdges split = edgesOf(face);
        splitEdges += split[0] + split[1] + split[2];
        splits.push_back(split);
    }
    const uint32_t n = source.vertexCount();
    const size_t faceCount = source.faces.size() + splitEdges;
    EdgeList edges(splitEdges / 2);
    std::vector<Triangle> middles(source.faces.size());
    for (uint32_t f = 0; f < source.faceCount(); ++f) {
        const Triangle& corners = source.faces[f].indices;
        for (int k = 0; k < 3; ++k)
            if (splits[f][k]) middles[f][k] = n + edges.add(corners[k], corners[(k + 1) % 3]);
    }
    if (auto fits = checkMeshSize(n + edges.edges().size(), faceCount); !fits)
        return fits.refusal();

    Object result;
    copyObjectState(source, result);
    result.vertices.reserve(n + edges.edges().size());
    result.vertices = source.vertices;
    for (const EdgeEntry& edge : edges.edges())
        result.vertices.push_back(midpoint(source.vertices[edge.a], source.vertices[edge.b]));
    result.morphFrames = source.morphFrames;
    for (MorphFrame& frame : result.morphFrames) {
        frame.vertices.reserve(result.vertices.size());
        for (const EdgeEntry& edge : edges.edges()) {
            const MorphVertex p = frame.vertices[edge.a], q = frame.vertices[edge.b];
            frame.vertices.push_back(
                {(p.position + q.position) * 0.5f, (p.normal + q.normal) * 0.5f});
        }
    }
    result.faces.reserve(faceCount);
    for (uint32_t f = 0; f < source.faceCount(); ++f)
        appendPieces(source.faces[f], splits[f], middles[f], result.faces);
    return result;
}

} // namespace

Result<Object> tesselateObject(const Object& source) {
    return splitFaces(source, [](const Face&) { return allEdges; });
}

Result<Object> tesselateTaggedFaces(const Object& source, uint32_t tag) {
    return splitFaces(source,
                      [&](const Face& face) { return face.tag == tag ? allEdges : noEdge; });
}

Result<Object> tesselateObjectByRadius(const Object& source, float radius) {
    return splitFaces(source, [&](const Face& face) {
        for (int k = 0; k < 3; ++k) {
            const Vec3 edge = source.corner(face, (k + 1) % 3).localPosition -
                              source.corner(face, k).localPosition;
            if (lengthVec3(edge) > radius) return allEdges;
        }
        return noEdge;
    });
}

Result<Object> tesselateObjectByRadiusLimited(const Object& source, float radius,
                                              uint32_t maxFaces) {
    if (source.faceCount() > maxFaces)
        return splitFaces(source, [](const Face&) { return noEdge; });
    return tesselateObjectByRadius(source, radius);
}

Result<Object> splitSelectedEdges(const Object& source) {
    return splitFaces(source, [&](const Face& face) -> SplitEdges {
        const auto [a, b, c] = face.indices;
        const bool hasA = source.vertices[a].mark, hasB = source.vertices[b].mark,
                   hasC = source.vertices[c].mark;
        return {hasA && hasB, hasB && hasC, hasC && hasA};
    });
}

} // namespace korvane
