#include "editing/pick_object.h"

#include <limits>

#include "core/face_hits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editor/editor_state.h"
#include "editor/shown_objects.h"
#include "render/transforms.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr float nothing = std::numeric_limits<float>::infinity();

struct Ray {
    Vec3 start, direction; // of length 1
};

Ray rayUnderCursor() {
    const Vec3 behindPixel = unprojectScreenPoint(*theScene.renderDevice, float(editor.viewMouseX),
                                                  float(editor.viewMouseY));
    return {editor.cameraEye, normalizeVec3(behindPixel - editor.cameraEye)};
}

// How far along the ray the object is first seen. `side` is that of the faces which the view
// shows: 1 the one they look to, -1 the other.
float distanceTo(Object& object, const Ray& ray, float side) {
    const float radius = computeBoundingRadius(object) * 1.01f;
    const float middle = dotVec3(ray.direction, object.position - ray.start);
    const Vec3 nearest = ray.start + ray.direction * middle;
    if (lengthVec3(object.position - nearest) > radius || middle + radius < 0) return nothing;

    computeObjectWorldGeometry(object);
    // No longer than the object, for the sake of precision.
    const Vec3 from = ray.start + ray.direction * std::max(0.0f, middle - radius);
    const Vec3 to = ray.start + ray.direction * (middle + radius);
    float distance = nothing;
    for (uint32_t face = 0; face < object.faceCount(); ++face) {
        if (side * dotVec3(object.faces[face].worldNormal, ray.direction) >= 0) continue;
        if (const auto hit = segmentCrossesFace(object, face, from, to))
            distance = std::min(distance, lengthVec3(hit->point - ray.start));
    }
    return distance;
}

} // namespace

std::optional<PickedObject> pickAnyObjectUnderCursor() {
    const Ray ray = rayUnderCursor();
    std::optional<PickedObject> picked;
    float best = nothing;
    const auto test = [&](const ObjectList& list, int number, float side) {
        const float distance = distanceTo(*list[number], ray, side);
        if (distance >= best) return;
        best = distance;
        picked = PickedObject{number, &list == &theScene.addedObjects};
    };
    // The faces of world objects look inwards; interiors are seen from inside.
    for (int i = 0; i < theScene.worldObjectCount(); ++i)
        if (isWorldObjectShown(i))
            test(theScene.worldObjects, i,
                 theScene.worldObjects[i]->attribute == kindInterior ? 1 : -1);
    for (int i = 0; i < theScene.addedObjectCount(); ++i)
        if (isAddedObjectShown(i)) test(theScene.addedObjects, i, 1);
    return picked;
}

} // namespace korvane
