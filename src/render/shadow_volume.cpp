#include "render/shadow_volume.h"

#include <algorithm>

#include "core/edge_list.h"

namespace korvane {
namespace {

constexpr int32_t noFace = -1;

struct Edges {
    EdgeList list;
    std::vector<std::array<int32_t, 2>> faces; // the first on each side, in its direction
};

Edges findEdges(const Object& object) {
    Edges edges{EdgeList(object.faces.size() * 3 / 2), {}};
    for (uint32_t f = 0; f < object.faceCount(); ++f) {
        const auto& [a, b, c] = object.faces[f].indices;
        if (a == b || b == c || c == a) continue;
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
            const uint32_t number = edges.list.add(from, to);
            if (number == edges.faces.size()) edges.faces.push_back({noFace, noFace});
            int32_t& owner = edges.faces[number][edges.list.edges()[number].a != from];
            if (owner == noFace) owner = static_cast<int32_t>(f);
        }
    }
    return edges;
}

int32_t seenFromBehind(int32_t face) { return -1 - face; }

Vec3 normalFrom(const Object& object, int32_t source) {
    return source >= 0 ? object.faces[source].normal : -object.faces[seenFromBehind(source)].normal;
}

void writePlace(VertexBufferContainer& container, int vertex, const Object& object) {
    setContainerVertexPosition(container, vertex,
                               object.vertices[container.vertexSourceMap[vertex]].localPosition);
    setContainerVertexNormal(container, vertex,
                             normalFrom(object, container.normalSourceMap[vertex]));
}

bool hasSources(const VertexBufferContainer& container, const Object& object) {
    const auto& vertices = container.vertexSourceMap;
    const auto& faces = container.normalSourceMap;
    return std::all_of(vertices.begin(), vertices.end(),
                       [&](int32_t v) { return uint32_t(v) < object.vertexCount(); }) &&
           std::all_of(faces.begin(), faces.end(), [&](int32_t f) {
               return uint32_t(f >= 0 ? f : seenFromBehind(f)) < object.faceCount();
           });
}

} // namespace

void buildShadowVolumeContainer(VertexBufferContainer& container, const Object& object,
                                uint32_t flags) {
    const Edges edges = findEdges(object);
    const int edgeCount = static_cast<int>(edges.faces.size());
    const int faceCount = static_cast<int>(object.faceCount());
    container.flags = flags;
    createVertexBufferContainer(container, 4 * edgeCount + 3 * faceCount,
                                3 * (2 * edgeCount + faceCount), 1);
    container.vertexSourceMap.clear();
    container.normalSourceMap.clear();

    lockContainerVertices(container);
    const auto add = [&](uint32_t source, int32_t face, Vec2 marker) {
        const int vertex = static_cast<int>(container.vertexSourceMap.size());
        container.vertexSourceMap.push_back(static_cast<int32_t>(source));
        container.normalSourceMap.push_back(face);
        writePlace(container, vertex, object);
        setContainerVertexUV(container, vertex, marker);
        setContainerVertexBones(container, vertex, object.vertices[source].boneWeights,
                                object.vertices[source].boneIndices);
    };
    int triangle = 0;
    for (int edge = 0; edge < edgeCount; ++edge) {
        const auto& [a, b] = std::pair(edges.list.edges()[edge].a, edges.list.edges()[edge].b);
        const int32_t near = edges.faces[edge][0];
        const bool open = edges.faces[edge][1] == noFace;
        const int32_t far = open ? seenFromBehind(near) : edges.faces[edge][1];
        const Vec2 farMarker{open ? 0.0f : 1.0f, 0};
        add(a, near, {1, 0});
        add(b, near, {1, 0});
        add(b, far, farMarker);
        add(a, far, farMarker);
        const uint32_t first = edge * 4;
        setContainerTriangle(container, triangle++, first, first + 2, first + 1);
        setContainerTriangle(container, triangle++, first, first + 3, first + 2);
    }
    for (int f = 0; f < faceCount; ++f) {
        const uint32_t first = edgeCount * 4 + f * 3;
        for (const uint32_t index : object.faces[f].indices) add(index, f, {1, 1});
        setContainerTriangle(container, triangle++, first, first + 1, first + 2);
    }
    unlockContainer(container);
}

Result<void> refreshContainerFromObject(VertexBufferContainer& container, const Object& object,
                                        int buffer) {
    if (buffer < 0 || buffer > static_cast<int>(container.morphBuffers.size()))
        return refused("the shadow has no room for another pose");
    const size_t vertexCount = container.vertexCount;
    if (!container.vertexBuffer || container.vertexSourceMap.size() != vertexCount ||
        container.normalSourceMap.size() != vertexCount)
        return refused("only a shadow can follow its object");
    if (!hasSources(container, object))
        return refused("the object has lost faces since its shadow was built");
    if (buffer == 0)
        lockContainerVertices(container);
    else
        lockContainerMorphVertices(container, buffer - 1);
    for (int vertex = 0; vertex < container.vertexCount; ++vertex)
        writePlace(container, vertex, object);
    unlockContainer(container);
    return container.chainedContainer
               ? refreshContainerFromObject(*container.chainedContainer, object, buffer)
               : Result<void>{};
}

} // namespace korvane
