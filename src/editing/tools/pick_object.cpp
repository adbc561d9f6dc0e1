#include "editing/tools/pick_object.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>
#include <vector>

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/shown_objects.h"

namespace korvane {
namespace {

constexpr float endless = std::numeric_limits<float>::infinity();

// For each vertex, on which sides of two planes through the ray it lies for certain. A face whose
// corners share a side cannot be hit, and that leaves hardly any for the exact test.
std::vector<uint8_t> sidesOfRay(const Object& object, Vec3 from, Vec3 direction, float doubt) {
    const Vec3 other = std::abs(direction.x) < 0.5f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
    const Vec3 across = normalizeVec3(crossVec3(direction, other));
    const Vec3 up = crossVec3(direction, across);
    std::vector<uint8_t> sides(object.vertices.size());
    for (size_t i = 0; i < sides.size(); ++i) {
        const Vec3 offset = object.vertices[i].localPosition - from;
        const float x = dotVec3(offset, across), y = dotVec3(offset, up);
        sides[i] = uint8_t((x > doubt) | (x < -doubt) << 1 | (y > doubt) << 2 | (y < -doubt) << 3);
    }
    return sides;
}

// Replaces `nearest` by a nearer hit on this object.
void pickAmongFaces(const PickRay& ray, int number, bool added,
                    std::optional<PickedObject>& nearest) {
    PickedObject hit{number, added};
    const Object& object = hit.object();
    const bool isMeasured = !object.changed && object.boundingRadius >= 0;
    const float radius =
        (isMeasured ? object.boundingRadius : computeBoundingRadius(object)) * 1.01f;
    const float middle = dotVec3(ray.direction, object.position - ray.start);
    const Vec3 beside = ray.start - object.position + ray.direction * middle;
    if (lengthVec3(beside) > radius || middle + radius < 0) return;
    if (nearest && middle - radius > nearest->distance) return;

    // In the object's space, and no longer than the object, for the sake of precision.
    const Placement placement = composePlacement(object);
    const Matrix4 unturn = setMatrix4Transposed(placement.normals);
    const Vec3 direction = transformDirectionMatrix4(ray.direction, unturn);
    const float before = std::min(middle, radius);
    const Vec3 from = transformDirectionMatrix4(beside, unturn) - direction * before;
    const Vec3 to = from + direction * (before + radius);

    const bool seenFromFront = isSeenFromFront(object, added);
    const std::vector<uint8_t> sides = sidesOfRay(object, from, direction, radius * 1e-5f);
    for (const Face& face : object.faces) {
        if (sides[face.indices[0]] & sides[face.indices[1]] & sides[face.indices[2]]) continue;
        const TriangleCorners corners = cornersOfFace(object, face, &Vertex::localPosition);
        const auto crossing = segmentCrossesTriangle(corners, from, to);
        if (!crossing || crossing->fromFront != seenFromFront) continue;
        hit.distance = middle - before + crossing->parameter * (before + radius);
        if (hit.distance < ray.shownFrom || (nearest && hit.distance >= nearest->distance))
            continue;

        const Vec3 front = crossVec3(corners[2] - corners[0], corners[1] - corners[0]);
        hit.face = uint32_t(&face - object.faces.data());
        hit.point = transformPointMatrix4(crossing->point, placement.positions);
        hit.normal = transformDirectionMatrix4(normalizeVec3(seenFromFront ? front : -front),
                                               placement.normals);
        nearest = hit;
    }
}

Box measureAroundFoot(const VegetalGeometry* form) {
    constexpr float margin = 1.05f;
    Box box{};
    if (form)
        for (const Object& level : form->levels)
            for (const Vertex& vertex : level.vertices) box.include(vertex.localPosition * margin);
    return box;
}

Box movedBy(const Box& box, Vec3 offset) { return {box.low + offset, box.high + offset}; }

} // namespace

PickRay rayThroughPixel(PixelPoint pixel) {
    // From the matrices, for a point close to an eye far from the origin tells little of the way.
    const RenderDevice& device = *theScene.renderDevice;
    const Matrix4 toScreen = device.projectionMatrix * device.viewportMatrix;
    const Vec3 inView{(float(pixel.x) - toScreen(2, 0)) / toScreen(0, 0),
                      (float(pixel.y) - toScreen(2, 1)) / toScreen(1, 1), 1};
    const Vec3 way = transformDirectionMatrix4(inView, setMatrix4Transposed(device.viewMatrix));
    return {editor.cameraEye, normalizeVec3(way), device.nearPlane * lengthVec3(way)};
}

PickRay rayUnderCursor() { return rayThroughPixel({editor.viewMouseX, editor.viewMouseY}); }

std::optional<PickedObject> pickObject(const PickRay& ray, PickFilter filter) {
    std::optional<PickedObject> nearest;
    for (int i = 0; filter.world && i < theScene.worldObjectCount(); ++i)
        if (isWorldObjectShown(i)) pickAmongFaces(ray, i, false, nearest);
    for (int i = 0; filter.added && i < theScene.addedObjectCount(); ++i)
        if (isAddedObjectShown(i)) pickAmongFaces(ray, i, true, nearest);
    return nearest;
}

std::optional<PickedObject> pickAnyObjectUnderCursor(PickFilter filter) {
    return pickObject(rayUnderCursor(), filter);
}

std::optional<PickedObject> pickFaceOfCurrentObject(const PickRay& ray) {
    std::optional<PickedObject> nearest;
    if (currentObject())
        pickAmongFaces(ray, editor.currentObjectIndex, editor.addedObjectMode, nearest);
    return nearest;
}

std::optional<float> distanceToBox(const PickRay& ray, const Box& box) {
    float enter = -endless, leave = endless;
    for (int axis = 0; axis < 3; ++axis) {
        const float low = box.low[axis] - ray.start[axis], high = box.high[axis] - ray.start[axis];
        const float way = ray.direction[axis];
        if (way == 0) {
            if (low > 0 || high < 0) return std::nullopt;
            continue;
        }
        enter = std::max(enter, std::min(low / way, high / way));
        leave = std::min(leave, std::max(low / way, high / way));
    }
    if (enter > leave || leave < 0) return std::nullopt;
    return enter >= 0 ? enter : leave;
}

bool isRayHittingBox(const PickRay& ray, Vec3 centre, float side) {
    return distanceToBox(ray, Box{centre, centre}.grown(side / 2)).has_value();
}

Box vegetalPickVolume(const Vegetal& vegetal) {
    return movedBy(measureAroundFoot(vegetal.full.get()), vegetal.position);
}

int pickVegetalUnderCursor() {
    const PickRay ray = rayUnderCursor();
    std::unordered_map<const VegetalGeometry*, Box> measured; // a forest has few forms
    int nearest = -1;
    float best = endless;
    for (int i = 0; i < int(theScene.vegetals.size()); ++i) {
        const Vegetal& vegetal = theScene.vegetals[i];
        const auto [form, isNew] = measured.try_emplace(vegetal.full.get());
        if (isNew) form->second = measureAroundFoot(form->first);
        const auto distance = distanceToBox(ray, movedBy(form->second, vegetal.position));
        if (!distance || *distance >= best) continue;
        best = *distance;
        nearest = i;
    }
    return nearest;
}

int pickLightUnderCursor() {
    constexpr float markerSide = 1;
    const PickRay ray = rayUnderCursor();
    for (int light = theScene.lightCount() - 1; light >= 0; --light)
        if (isRayHittingBox(ray, theScene.lights[light].position, markerSide)) return light;
    return -1;
}

} // namespace korvane
