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

// For the welds after which the old corner coordinates no longer hold.
Object mergeAnew(const Object& source, const WeldMap& weld) {
    Object result = mergeVertices(source, weld, CollapsedFaces::withTwoEqualCorners);
    for (Face& face : result.faces) face.cornerUv = {};
    return result;
}

} // namespace

Object weldObjectByDistance(const Object& source, float distance) {
    return mergeVertices(source, findWeld(positionsOf(source), distance, WeldRule::followLast),
                         CollapsedFaces::withEqualCorners);
}

Object mergeCoincidentVertices(const Object& source, float factor) {
    const float tolerance = precision.distanceEpsilon;
    const auto alike = [&](uint32_t i, uint32_t j) {
        const Vertex &a = source.vertices[i], &b = source.vertices[j];
        return squaredDistance(a.uv, b.uv) < tolerance &&
               squaredDistance(a.lightmapUv, b.lightmapUv) < tolerance;
    };
    Object result = mergeAnew(source, findTexturedWeld(source, precision.weldEpsilon * factor,
                                                       std::sqrt(tolerance), alike));
    result.morphFrames.clear();
    computeObjectNormals(result);
    return result;
}

Object mergeVerticesByPosition(const Object& source, float factor) {
    Object result = mergeAnew(
        source, findWeld(positionsOf(source), precision.weldEpsilon * factor, WeldRule::firstKept));
    computeAllNormals(result);
    return result;
}

Object mergeVerticesByPositionAndUv(const Object& source, float distance, float uvTolerance) {
    const auto alike = [&](uint32_t i, uint32_t j) {
        return lengthVec2(source.vertices[i].uv - source.vertices[j].uv) < uvTolerance;
    };
    Object result = mergeAnew(source, findTexturedWeld(source, distance, uvTolerance, alike));
    computeAllNormals(result);
    return result;
}

Object weldObjectVertices(float distance, float uvTolerance, const Object& source) {
    if (source.frameCount() > 0) return mergeVerticesByPositionAndUv(source, distance, uvTolerance);
    const auto alike = [&](uint32_t i, uint32_t j) {
        return squaredDistance(source.vertices[i].uv, source.vertices[j].uv) < uvTolerance;
    };
    Object result =
        mergeAnew(source, findTexturedWeld(source, distance, std::sqrt(uvTolerance), alike));
    computeObjectNormals(result);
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
