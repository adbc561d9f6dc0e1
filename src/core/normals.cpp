#include "core/normals.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "core/mesh_arrays.h"
#include "core/point_grid.h"
#include "core/precision.h"

namespace korvane {
namespace {

using Faces = std::vector<uint32_t>;

Faces facesWithTag(const Object& object, uint32_t tag) {
    Faces faces;
    for (uint32_t face = 0; face < object.faceCount(); ++face)
        if (tag == allTags || object.faces[face].tag == tag) faces.push_back(face);
    return faces;
}

// Calls work(faces) for each tag, in the order in which the tags first occur.
template <class Work>
void forEachTag(const Object& object, Work work) {
    std::unordered_map<uint32_t, uint32_t> firstFaces;
    std::vector<std::pair<uint32_t, uint32_t>> order; // the first face of the tag, the face
    for (uint32_t face = 0; face < object.faceCount(); ++face)
        order.push_back({firstFaces.try_emplace(object.faces[face].tag, face).first->second, face});
    std::sort(order.begin(), order.end());
    Faces faces;
    for (size_t i = 0; i < order.size(); ++i) {
        faces.push_back(order[i].second);
        if (i + 1 == order.size() || order[i + 1].first != order[i].first) {
            work(faces);
            faces.clear();
        }
    }
}

// Of a face at one of its corners, if both edges there are long enough to tell it.
std::optional<Vec3> directionAt(const Vec3& corner, const Vec3& next, const Vec3& last) {
    constexpr float shortest = 0.001f;
    const Vec3 toNext = next - corner, toLast = last - corner;
    if (!(lengthVec3(toNext) >= shortest && lengthVec3(toLast) >= shortest)) return {};
    const Vec3 normal = normalizeVec3(crossVec3(toLast, toNext));
    if (!(lengthVec3(normal) >= shortest)) return {};
    return normal;
}

// By references: a vector that is passed in registers is taken apart by way of the memory.
std::optional<Vec3> directionOf(const Vec3& a, const Vec3& b, const Vec3& c) {
    std::optional<Vec3> direction = directionAt(a, b, c);
    if (!direction) direction = directionAt(b, c, a);
    if (!direction) direction = directionAt(c, a, b);
    return direction;
}

// Leaves sums at the vertices; who calls it makes their length 1.
void sumFaceNormals(Object& object, const Faces& faces) {
    for (const uint32_t face : faces)
        for (const uint32_t vertex : object.faces[face].indices)
            object.vertices[vertex].normal = {};
    for (const uint32_t face : faces)
        if (!computeFaceNormal(object, face)) object.faces[face].normal = {};
}

void normalizeVertexNormals(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.normal = normalizeVec3(vertex.normal);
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

// One sum for each place, over the given faces in their order.
class PlaceNormals {
public:
    PlaceNormals(Object& object, const CoincidentVertices& coincident, NearTwoCorners rule)
        : object_(object), coincident_(coincident), rule_(rule),
          sums_(coincident.starts.size() - 1), lastFaces_(sums_.size(), none) {}

    void sum(const Faces& faces) {
        for (const uint32_t face : faces)
            for (const uint32_t vertex : object_.faces[face].indices)
                for (const uint32_t place : coincident_.placesNear(vertex)) {
                    sums_[place] = {};
                    lastFaces_[place] = none;
                }
        for (const uint32_t f : faces) {
            Face& face = object_.faces[f];
            const Vec3 a = object_.corner(face, 0).localPosition;
            const Vec3 b = object_.corner(face, 1).localPosition;
            const Vec3 c = object_.corner(face, 2).localPosition;
            face.normal = normalizeVec3(crossVec3(c - a, b - a));
            for (const uint32_t vertex : face.indices) {
                for (const uint32_t place : coincident_.placesNear(vertex)) {
                    if (rule_ == NearTwoCorners::countsOnce && lastFaces_[place] == f) continue;
                    lastFaces_[place] = f;
                    sums_[place] += face.normal;
                }
            }
        }
    }

    void writeTo(uint32_t vertex) const {
        object_.vertices[vertex].normal = sums_[coincident_.placeOf[vertex]];
    }

    void writeToCorners(const Faces& faces) const {
        for (const uint32_t face : faces)
            for (const uint32_t vertex : object_.faces[face].indices) writeTo(vertex);
    }

private:
    static constexpr uint32_t none = ~0u;

    Object& object_;
    const CoincidentVertices& coincident_;
    NearTwoCorners rule_;
    std::vector<Vec3> sums_;
    std::vector<uint32_t> lastFaces_; // the face that a place got its last normal from
};

void smoothAll(Object& object, const CoincidentVertices& coincident, NearTwoCorners rule) {
    PlaceNormals normals(object, coincident, rule);
    normals.sum(facesWithTag(object, allTags));
    for (uint32_t vertex = 0; vertex < object.vertexCount(); ++vertex) normals.writeTo(vertex);
    normalizeVertexNormals(object);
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

template <class ComputeNormals>
void forEachShape(Object& object, const ComputeNormals& computeNormals) {
    if (!object.morphFrames.empty()) {
        std::vector<Vertex> shown = object.vertices;
        forEachFrame(object, computeNormals);
        object.vertices = std::move(shown);
    }
    computeNormals();
}

} // namespace

void computeObjectNormals(Object& object) { computeObjectNormals(object, allTags); }

void computeObjectNormals(Object& object, uint32_t tag) {
    if (tag == allTags)
        for (Vertex& vertex : object.vertices) vertex.normal = {};
    sumFaceNormals(object, facesWithTag(object, tag));
    normalizeVertexNormals(object);
}

std::vector<Vec3> vertexNormals(std::span<const Face> faces, std::span<const Vec3> positions) {
    std::vector<Vec3> normals(positions.size());
    for (const Face& face : faces) {
        const auto [a, b, c] = face.indices;
        if (const auto normal = directionOf(positions[a], positions[b], positions[c]))
            for (const uint32_t vertex : face.indices) normals[vertex] += *normal;
    }
    for (Vec3& normal : normals) normal = normalizeVec3(normal);
    return normals;
}

void computeNormalsPerTag(Object& object) {
    forEachTag(object, [&](const Faces& faces) { sumFaceNormals(object, faces); });
    normalizeVertexNormals(object);
}

void computeFrameNormals(Object& object) {
    forEachFrame(object, [&] { computeObjectNormals(object); });
}

void smoothFrameNormals(Object& object, const CoincidentVertices& coincident) {
    forEachFrame(object, [&] { smoothObjectNormals(object, coincident); });
}

void computeAllNormals(Object& object) {
    forEachShape(object, [&] { computeObjectNormals(object); });
}

void smoothAllNormals(Object& object) {
    forEachShape(object, [&] { smoothObjectNormals(object); });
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

void smoothGentleSeams(Object& object, float leastCosine) {
    const CoincidentVertices coincident = findCoincident(object, precision.weldEpsilon);
    std::vector<std::vector<uint32_t>> verticesAt(coincident.starts.size() - 1);
    for (uint32_t vertex = 0; vertex < object.vertexCount(); ++vertex)
        verticesAt[coincident.placeOf[vertex]].push_back(vertex);
    std::vector<Vec3> smooth;
    for (uint32_t vertex = 0; vertex < object.vertexCount(); ++vertex) {
        const Vec3 own = object.vertices[vertex].normal;
        Vec3 sum;
        for (const uint32_t place : coincident.placesNear(vertex))
            for (const uint32_t other : verticesAt[place])
                if (const Vec3 normal = object.vertices[other].normal;
                    dotVec3(own, normal) >= leastCosine)
                    sum += normal;
        smooth.push_back(lengthVec3(sum) > 0 ? normalizeVec3(sum) : own);
    }
    for (uint32_t vertex = 0; vertex < object.vertexCount(); ++vertex)
        object.vertices[vertex].normal = smooth[vertex];
}

void smoothObjectNormals(Object& object, const CoincidentVertices& coincident) {
    smoothAll(object, coincident, NearTwoCorners::countsTwice);
}

void smoothTagNormals(Object& object, uint32_t tag) {
    if (tag == allTags)
        for (Vertex& vertex : object.vertices) vertex.normal = {};
    const CoincidentVertices coincident = findCoincident(object, precision.weldEpsilon);
    PlaceNormals normals(object, coincident, NearTwoCorners::countsOnce);
    const Faces faces = facesWithTag(object, tag);
    normals.sum(faces);
    normals.writeToCorners(faces);
    normalizeVertexNormals(object);
}

void smoothNormalsPerTag(Object& object) {
    const CoincidentVertices coincident = findCoincident(object, precision.weldEpsilon);
    PlaceNormals normals(object, coincident, NearTwoCorners::countsOnce);
    forEachTag(object, [&](const Faces& faces) {
        normals.sum(faces);
        normals.writeToCorners(faces);
    });
    normalizeVertexNormals(object);
}

bool computeFaceNormal(Object& object, uint32_t number) {
    Face& face = object.faces[number];
    const auto normal =
        directionOf(object.corner(face, 0).localPosition, object.corner(face, 1).localPosition,
                    object.corner(face, 2).localPosition);
    if (!normal) return false;
    face.normal = *normal;
    for (const uint32_t vertex : face.indices) object.vertices[vertex].normal += *normal;
    return true;
}

void computeWorldFaceNormals(Object& object) {
    for (Face& face : object.faces) {
        const Vec3 a = object.corner(face, 0).worldPosition;
        const Vec3 b = object.corner(face, 1).worldPosition;
        const Vec3 c = object.corner(face, 2).worldPosition;
        const Vec3 u = b - a, v = c - a, w = c - b;
        const float lu = lengthVec3(u), lv = lengthVec3(v), lw = lengthVec3(w);
        // Without the shortest edge, slivers keep an accurate direction.
        const Vec3 normal = lu < lv && lu < lw   ? crossVec3(w, v)
                            : lv < lu && lv < lw ? crossVec3(w, u)
                                                 : crossVec3(v, u);
        face.worldNormal = normalizeVec3(normal);
    }
}

void normalizeNormals(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.normal = normalizeVec3(vertex.normal);
    for (Face& face : object.faces) face.normal = normalizeVec3(face.normal);
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.normal = normalizeVec3(vertex.normal);
}

} // namespace korvane
