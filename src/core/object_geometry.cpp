#include "core/object_geometry.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"
#include "core/object_planes.h"
#include "core/point3.h"
#include "core/precision.h"

namespace korvane {
namespace {

Vec4 planeThrough(Vec3 point, Vec3 normal) {
    return {normal.x, normal.y, normal.z, -dotVec3(normal, point)};
}

// `move` gives the new place of a point, and `turn` the new normal.
template <class Move, class Turn>
void movePlanes(Object& object, Move move, Turn turn) {
    for (size_t i = 0; i < std::min<size_t>(object.planeCount, object.planes.size()); ++i) {
        Vec4& plane = object.planes[i];
        const Vec3 normal = normalOf(plane);
        const float square = dotVec3(normal, normal);
        if (square > 0)
            plane = planeThrough(move(normal * (-plane.w / square)), normalizeVec3(turn(normal)));
    }
}

void moveMesh(Object& object, Vec3 by) {
    movePlanes(
        object, [&](Vec3 p) { return p + by; }, [](Vec3 n) { return n; });
    for (Vertex& vertex : object.vertices) vertex.localPosition += by;
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.position += by;
    object.changed = 1;
    changeSolid(
        object, [&](Object& solid) { moveMesh(solid, by); }, true);
}

void writeQuad(Object& object, uint32_t face, const std::array<uint32_t, 3>& first,
               const std::array<uint32_t, 3>& second) {
    object.faces[face].indices = first;
    object.faces[face + 1].indices = second;
    object.faces[face].tag = object.faces[face + 1].tag = 0;
}

void writeQuadCornerUv(Object& object, uint32_t face) {
    object.faces[face].cornerUv = {Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}};
    object.faces[face + 1].cornerUv = {Vec2{0, 0}, Vec2{1, 1}, Vec2{0, 1}};
}

} // namespace

Placement composePlacement(const Object& object) {
    Placement placement;
    rotateMatrix4EulerDegrees(placement.normals, object.rotation);
    placement.positions = placement.normals;
    translateMatrix4(placement.positions, object.position);
    return placement;
}

Placement currentPlacement(const Object& object) {
    if (object.matrixMode & placedByWorldMatrix) return {object.worldMatrix, object.rotationMatrix};
    if (object.matrixMode & placedByProp)
        return {getPropWorldMatrix(object.prop), getPropRotationMatrix(object.prop)};
    return composePlacement(object);
}

void computeObjectWorldGeometry(Object& object) {
    transformObjectByMatrices(object, composePlacement(object));
}

void transformObjectByMatrices(Object& object, const Placement& placement) {
    for (Vertex& vertex : object.vertices) {
        vertex.worldPosition = transformPointMatrix4(vertex.localPosition, placement.positions);
        vertex.worldNormal = transformDirectionMatrix4(vertex.normal, placement.normals);
    }
    for (Face& face : object.faces)
        face.worldNormal = transformDirectionMatrix4(face.normal, placement.normals);
}

void measureWorldBox(Object& object) {
    const auto [low, high] = boundingBox(object, &Vertex::worldPosition);
    object.worldBox = {low.x, high.x, low.y, high.y, low.z, high.z};
}

void applyMatrixToObject(Object& object, const Placement& placement) {
    const auto apply = [&](Vec3& position, Vec3& normal) {
        position = transformPointMatrix4(position, placement.positions);
        normal = transformDirectionMatrix4(normal, placement.normals);
    };
    for (Vertex& vertex : object.vertices) apply(vertex.localPosition, vertex.normal);
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) apply(vertex.position, vertex.normal);
    for (Face& face : object.faces)
        face.normal = transformDirectionMatrix4(face.normal, placement.normals);
    movePlanes(
        object, [&](Vec3 p) { return transformPointMatrix4(p, placement.positions); },
        [&](Vec3 n) { return transformDirectionMatrix4(n, placement.normals); });
    object.changed = 1;
    changeSolid(object, [&](Object& solid) { applyMatrixToObject(solid, placement); });
}

void bakeObjectTransform(Object& object) { applyMatrixToObject(object, composePlacement(object)); }

Vec3 computeBoundingBoxCentre(const Object& object) {
    const Box box = boundingBox(object);
    return (box.low + box.high) * 0.5f;
}

// In double: single sums drift by a tenth on large meshes.
Vec3 computeVertexCentroid(const Object& object) {
    if (object.vertices.empty()) return {};
    double x = 0, y = 0, z = 0;
    for (const Vertex& vertex : object.vertices) {
        x += vertex.localPosition.x;
        y += vertex.localPosition.y;
        z += vertex.localPosition.z;
    }
    const double count = double(object.vertices.size());
    return {float(x / count), float(y / count), float(z / count)};
}

float computeBoundingRadius(const Object& object) {
    float square = 0;
    for (const Vertex& vertex : object.vertices)
        square = std::max(square, dotVec3(vertex.localPosition, vertex.localPosition));
    return std::sqrt(square);
}

float computeBoundingBoxVolume(const Object& object) {
    const Box box = boundingBox(object);
    const Vec3 size = box.high - box.low;
    return size.z * size.y * size.x;
}

double roundingAt(double distance) {
    return std::max(double(precisionEpsilons.weldEpsilon), 2.5e-7 * distance);
}

double farthestOf(const Object& object) {
    double farthest = lengthPoint3(toPoint3(object.position));
    for (const Vertex& vertex : object.vertices)
        for (int axis = 0; axis < 3; ++axis)
            farthest = std::max(farthest, double(std::abs(vertex.localPosition[axis])));
    return farthest;
}

double roundingOf(const Object& object) { return roundingAt(farthestOf(object)); }

void centreObjectOnBoundingBox(Object& object) {
    moveMesh(object, -computeBoundingBoxCentre(object));
}

void centreObjectOnCentroid(Object& object) { moveMesh(object, -computeVertexCentroid(object)); }

void addQuadFaces(Object& object, uint32_t face, const Quad& corners) {
    const auto [a, b, c, d] = corners;
    writeQuad(object, face, {a, b, c}, {a, c, d});
    writeQuadCornerUv(object, face);
}

void addQuadFacesVertexUv(Object& object, uint32_t face, const Quad& corners) {
    const auto [a, b, c, d] = corners;
    writeQuad(object, face, {a, b, c}, {a, c, d});
    object.vertices[a].uv = {0, 0};
    object.vertices[b].uv = {1, 0};
    object.vertices[c].uv = {1, 1};
    object.vertices[d].uv = {0, 1};
}

void addQuadFacesReversed(Object& object, uint32_t face, const Quad& corners) {
    const auto [a, b, c, d] = corners;
    writeQuad(object, face, {a, d, c}, {a, c, b});
    writeQuadCornerUv(object, face);
}

void resetObjectTagsAndTextures(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.mark = 0;
    for (Face& face : object.faces) {
        face.selectMark = 0;
        face.tag = 0;
        face.group = 0;
        face.texture = face.texture2 = 0;
        face.lightmap = face.lightmapCell = 0;
    }
}

void resetObjectMarks(Object& object) {
    object.planeCount = 0;
    for (Face& face : object.faces) {
        face.selectMark = 0;
        face.tag = 0;
    }
}

float computeMinFacePlaneDistance(const Object& object) {
    float nearest = 16777216;
    for (const Face& face : object.faces)
        nearest =
            std::min(nearest, std::abs(dotVec3(face.normal, object.corner(face, 0).localPosition)));
    return nearest;
}

} // namespace korvane
