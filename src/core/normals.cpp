#include "core/normals.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "core/mesh_arrays.h"
#include "core/point_grid.h"
#include "core/precision.h"

namespace korvane {
namespace {

// Taken at the first corner whose two edges are long enough to tell a direction.
std::optional<Vec3> computeFaceNormal(const Object& object, const Face& face) {
    constexpr float shortest = 0.001f;
    for (int k = 0; k < 3; ++k) {
        const Vec3 corner = object.corner(face, k).localPosition;
        const Vec3 next = object.corner(face, (k + 1) % 3).localPosition - corner;
        const Vec3 last = object.corner(face, (k + 2) % 3).localPosition - corner;
        if (!(lengthVec3(next) >= shortest && lengthVec3(last) >= shortest)) continue;
        const Vec3 normal = normalizeVec3(crossVec3(last, next));
        if (lengthVec3(normal) >= shortest) return normal;
    }
    return {};
}

void normalizeVertexNormals(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.normal = normalizeVec3(vertex.normal);
}

template <class CountsFor>
void sumFaceNormals(Object& object, const CountsFor& countsFor) {
    for (Vertex& vertex : object.vertices) vertex.normal = {};
    for (Face& face : object.faces) {
        const auto normal = computeFaceNormal(object, face);
        face.normal = normal.value_or(Vec3{});
        if (!normal) continue;
        for (const uint32_t vertex : face.indices)
            if (countsFor(face, vertex)) object.vertices[vertex].normal += *normal;
    }
    normalizeVertexNormals(object);
}

CoincidentVertices findCoincident(const Object& object, float distance) {
    const std::vector<Vec3> positions = positionsOf(object);
    const PointGrid grid(positions, distance);
    CoincidentVertices table;
    std::vector<uint32_t> firstVertices; // of each place
    table.placeOf.reserve(positions.size());
    for (uint32_t i = 0; i < positions.size(); ++i) {
        const int32_t same =
            grid.lowest(positions[i], i, [&](uint32_t j) { return positions[j] == positions[i]; });
        table.placeOf.push_back(same < 0 ? uint32_t(firstVertices.size()) : table.placeOf[same]);
        if (same < 0) firstVertices.push_back(i);
    }
    table.starts.push_back(0);
    std::vector<uint32_t> near;
    for (const uint32_t vertex : firstVertices) {
        grid.all(positions[vertex], near);
        for (const uint32_t other : near)
            if (firstVertices[table.placeOf[other]] == other)
                table.places.push_back(table.placeOf[other]);
        table.starts.push_back(uint32_t(table.places.size()));
    }
    return table;
}

enum class NearTwoCorners { countsOnce, countsTwice };

// One sum for each place, over the faces in their order.
void smoothAll(Object& object, const CoincidentVertices& coincident, NearTwoCorners rule) {
    std::vector<Vec3> sums(coincident.starts.size() - 1);
    std::vector<const Face*> lastFaces(sums.size()); // that a place got a normal from
    for (Face& face : object.faces) {
        const Vec3 a = object.corner(face, 0).localPosition;
        const Vec3 b = object.corner(face, 1).localPosition;
        const Vec3 c = object.corner(face, 2).localPosition;
        face.normal = normalizeVec3(crossVec3(c - a, b - a));
        for (const uint32_t vertex : face.indices) {
            for (const uint32_t place : coincident.placesNear(vertex)) {
                if (rule == NearTwoCorners::countsOnce && lastFaces[place] == &face) continue;
                lastFaces[place] = &face;
                sums[place] += face.normal;
            }
        }
    }
    for (uint32_t vertex = 0; vertex < object.vertexCount(); ++vertex)
        object.vertices[vertex].normal = normalizeVec3(sums[coincident.placeOf[vertex]]);
}

template <class ComputeNormals>
void forEachFrame(Object& object, const ComputeNormals& computeNormals) {
    const auto showFrame = [&](const MorphFrame& frame) {
        for (size_t i = 0; i < frame.vertices.size(); ++i)
            object.vertices[i].localPosition = frame.vertices[i].position;
    };
    for (MorphFrame& frame : object.morphFrames) {
        showFrame(frame);
        computeNormals();
        for (size_t i = 0; i < frame.vertices.size(); ++i)
            frame.vertices[i].normal = object.vertices[i].normal;
    }
    if (!object.morphFrames.empty()) showFrame(object.morphFrames.front());
    computeNormals();
}

} // namespace

void computeObjectNormals(Object& object) {
    sumFaceNormals(object, [](const Face&, uint32_t) { return true; });
}

void computeNormalsPerTag(Object& object) {
    std::unordered_map<uint32_t, size_t> rankOfTag; // in the order in which the tags begin
    std::vector<size_t> rankOfVertex(object.vertices.size());
    for (const Face& face : object.faces) {
        const size_t rank = rankOfTag.try_emplace(face.tag, rankOfTag.size()).first->second;
        for (const uint32_t vertex : face.indices)
            rankOfVertex[vertex] = std::max(rankOfVertex[vertex], rank);
    }
    sumFaceNormals(object, [&](const Face& face, uint32_t vertex) {
        return rankOfTag[face.tag] == rankOfVertex[vertex];
    });
}

void computeFrameNormals(Object& object) {
    forEachFrame(object, [&] { computeObjectNormals(object); });
}

void smoothFrameNormals(Object& object, const CoincidentVertices& coincident) {
    forEachFrame(object, [&] { smoothObjectNormals(object, coincident); });
}

CoincidentVertices buildCoincidentVertexTable(const Object& object, float distance) {
    return findCoincident(object, distance);
}

CoincidentVertices buildCoincidentVertexTable(const Object& object) {
    return findCoincident(object, precision.distanceEpsilon);
}

void smoothObjectNormals(Object& object) {
    smoothAll(object, findCoincident(object, precision.weldEpsilon), NearTwoCorners::countsOnce);
}

void smoothObjectNormals(Object& object, const CoincidentVertices& coincident) {
    smoothAll(object, coincident, NearTwoCorners::countsTwice);
}

void normalizeNormals(Object& object) {
    normalizeVertexNormals(object);
    for (Face& face : object.faces) face.normal = normalizeVec3(face.normal);
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.normal = normalizeVec3(vertex.normal);
    if (object.booleanSource) normalizeNormals(*object.booleanSource);
}

} // namespace korvane
