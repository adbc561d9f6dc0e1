#include "render/shadow_volume.h"

#include <algorithm>

#include "core/edge_list.h"

namespace korvane {
namespace {

constexpr int32_t noFace = -1;

// Joins the two faces of an edge: the first has its corners in this direction, the other in the
// opposite one, if there is one.
struct Wall {
    uint32_t a, b;
    std::array<int32_t, 2> faces;
    size_t next = 0; // on the same edge, where more than two faces meet
};

std::vector<Wall> findWalls(const Object& object) {
    EdgeList edges(object.faces.size() * 3 / 2);
    std::vector<size_t> firstWalls; // of each edge
    std::vector<Wall> walls;
    for (uint32_t f = 0; f < object.faceCount(); ++f) {
        const auto& [a, b, c] = object.faces[f].indices;
        if (a == b || b == c || c == a) continue;
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
            const auto face = static_cast<int32_t>(f);
            const Wall own{from, to, {face, noFace}};
            const uint32_t edge = edges.add(from, to);
            if (edge == firstWalls.size()) {
                firstWalls.push_back(walls.size());
                walls.push_back(own);
                continue;
            }
            size_t wall = firstWalls[edge];
            const auto isTaken = [&] {
                return walls[wall].faces[walls[wall].a != own.a] != noFace;
            };
            while (isTaken() && walls[wall].next) wall = walls[wall].next;
            if (isTaken()) {
                walls[wall].next = walls.size();
                walls.push_back(own);
            } else {
                walls[wall].faces[walls[wall].a != own.a] = face;
            }
        }
    }
    return walls;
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
    const std::vector<Wall> walls = findWalls(object);
    const int wallCount = static_cast<int>(walls.size());
    const int faceCount = static_cast<int>(object.faceCount());
    container.flags = flags;
    createVertexBufferContainer(container, 4 * wallCount + 3 * faceCount,
                                3 * (2 * wallCount + faceCount), 1);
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
    for (int wall = 0; wall < wallCount; ++wall) {
        const auto& [a, b, faces, next] = walls[wall];
        const int32_t near = faces[0];
        const bool open = faces[1] == noFace;
        const int32_t far = open ? seenFromBehind(near) : faces[1];
        const Vec2 farMarker{open ? 0.0f : 1.0f, 0};
        add(a, near, {1, 0});
        add(b, near, {1, 0});
        add(b, far, farMarker);
        add(a, far, farMarker);
        const uint32_t first = wall * 4;
        setContainerTriangle(container, triangle++, first, first + 2, first + 1);
        setContainerTriangle(container, triangle++, first, first + 3, first + 2);
    }
    for (int f = 0; f < faceCount; ++f) {
        const uint32_t first = wallCount * 4 + f * 3;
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
