#include "core/weld.h"

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/precision.h"
#include "core/weld_map.h"

namespace korvane {
namespace {

float squaredDistance(Vec2 a, Vec2 b) {
    const Vec2 apart = a - b;
    return apart.x * apart.x + apart.y * apart.y;
}

enum class DroppedFaces { allCornersEqual, twoCornersEqual };

Object mergeVertices(const Object& source, const WeldMap& weld, DroppedFaces dropped) {
    Object result;
    copyObjectState(source, result);
    std::vector<uint32_t> newIndex(weld.size());
    for (uint32_t i = 0; i < weld.size(); ++i) {
        newIndex[i] = weld[i] == i ? result.vertexCount() : newIndex[weld[i]];
        if (weld[i] == i) result.vertices.push_back(source.vertices[i]);
    }
    result.faces.reserve(source.faces.size());
    for (Face face : source.faces) {
        for (uint32_t& index : face.indices) index = newIndex[index];
        const auto [a, b, c] = face.indices;
        const int equalPairs = (a == b) + (b == c) + (c == a);
        if (equalPairs == 3 || (equalPairs && dropped == DroppedFaces::twoCornersEqual)) continue;
        face.neighbours = Face().neighbours;
        result.faces.push_back(face);
    }
    return result;
}

void keepFrames(const Object& source, const WeldMap& weld, Object& result) {
    for (const MorphFrame& frame : source.morphFrames) {
        MorphFrame& kept = result.morphFrames.emplace_back(MorphFrame{frame.name, {}});
        for (uint32_t i = 0; i < weld.size(); ++i)
            if (weld[i] == i) kept.vertices.push_back(frame.vertices[i]);
    }
}

// For the welds after which the old corner coordinates and normals no longer hold.
enum class Frames { dropped, kept };

template <class Alike>
Object mergeAnew(const Object& source, float distance, Frames frames, Alike alike) {
    const WeldMap weld = findWeld(positionsOf(source), distance, WeldRule::firstKept, alike);
    Object result = mergeVertices(source, weld, DroppedFaces::twoCornersEqual);
    for (Face& face : result.faces) face.cornerUv = {};
    if (frames == Frames::kept) keepFrames(source, weld, result);

    const auto showFrame = [&](const MorphFrame& frame) {
        for (size_t i = 0; i < frame.vertices.size(); ++i)
            result.vertices[i].localPosition = frame.vertices[i].position;
        computeObjectNormals(result);
    };
    for (MorphFrame& frame : result.morphFrames) {
        showFrame(frame);
        for (size_t i = 0; i < frame.vertices.size(); ++i)
            frame.vertices[i].normal = result.vertices[i].normal;
    }
    if (result.morphFrames.empty())
        computeObjectNormals(result);
    else
        showFrame(result.morphFrames.front());
    return result;
}

} // namespace

Object weldObjectByDistance(const Object& source, float distance) {
    const WeldMap weld = findWeld(positionsOf(source), distance, WeldRule::followLast);
    Object result = mergeVertices(source, weld, DroppedFaces::allCornersEqual);
    keepFrames(source, weld, result);
    return result;
}

Object mergeCoincidentVertices(const Object& source, float factor) {
    const float tolerance = precision.distanceEpsilon;
    return mergeAnew(source, precision.weldEpsilon * factor, Frames::dropped,
                     [&](uint32_t i, uint32_t j) {
                         const Vertex &a = source.vertices[i], &b = source.vertices[j];
                         return squaredDistance(a.uv, b.uv) < tolerance &&
                                squaredDistance(a.lightmapUv, b.lightmapUv) < tolerance;
                     });
}

Object mergeVerticesByPosition(const Object& source, float factor) {
    return mergeAnew(source, precision.weldEpsilon * factor, Frames::kept,
                     [](uint32_t, uint32_t) { return true; });
}

Object mergeVerticesByPositionAndUv(const Object& source, float distance, float uvTolerance) {
    return mergeAnew(source, distance, Frames::kept, [&](uint32_t i, uint32_t j) {
        return lengthVec2(source.vertices[i].uv - source.vertices[j].uv) < uvTolerance;
    });
}

Object weldObjectVertices(float distance, float uvTolerance, const Object& source) {
    if (source.frameCount() > 0) return mergeVerticesByPositionAndUv(source, distance, uvTolerance);
    Object result = mergeAnew(source, distance, Frames::dropped, [&](uint32_t i, uint32_t j) {
        return squaredDistance(source.vertices[i].uv, source.vertices[j].uv) < uvTolerance;
    });
    for (Vertex& vertex : result.vertices) vertex.mark = vertex.selectMark = 0;
    for (Face& face : result.faces) {
        face.group = 0;
        face.lightmapCell = 0;
    }
    return result;
}

Object weldObjectVerticesDefault(const Object& source) {
    return weldObjectVertices(precision.weldEpsilon, 0.001f, source);
}

} // namespace korvane
