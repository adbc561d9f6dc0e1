// What a user waits for after a click or a rubber band, beside Embree.
#include "compare.h"

#include <limits>
#include <string>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "editing/tools/pick_object.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/tools/selection_tools.h"
#include "editor/edit_modes.h"
#include "editor/open_scene.h"
#include "editor/orbit_camera.h"
#include "embree_scene.h"
#include "modelling/primitives.h"
#include "render/transforms.h"
#include "selected_faces.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

constexpr int width = 640, height = 480;

// As the view leaves it after a picture.
void addRing(int segments, Vec3 position) {
    Object ring = *buildTorusMesh(2, 0.8f, segments);
    ring.position = position;
    ring.rotation = {30, position.x, 0};
    ring.attribute = kindPlain;
    ring.boundingRadius = computeBoundingRadius(ring);
    ring.changed = 0;
    computeObjectWorldGeometry(ring);
    theScene.worldObjects.push_back(std::make_unique<SceneObject>(std::move(ring)));
}

// With the pointer on something.
void lookAt(int object, float distance) {
    editor.currentObjectIndex = object;
    editor.cameraDistance = distance;
    updateOrbitCamera();
    setPerspectiveProjection(theRenderDevice);
    setViewMatrix(theRenderDevice,
                  buildViewMatrix4(editor.cameraEye, editor.cameraTarget - editor.cameraEye, 0));
    editor.viewMouseX = width / 2;
    editor.viewMouseY = height / 2;
    while (editor.viewMouseX < width && !pickAnyObjectUnderCursor()) editor.viewMouseX += 7;
}

std::vector<Vec3> cornersOfScene() {
    std::vector<Vec3> corners;
    for (const auto& object : theScene.worldObjects)
        for (const Face& face : object->faces)
            for (const Vec3& corner : cornersOfFace(*object, face)) corners.push_back(corner);
    return corners;
}

// Infinite for a miss.
float castByEmbree(RTCScene scene, const PickRay& ray) {
    const auto& [from, way, shownFrom] = ray;
    RTCRayHit query{};
    query.ray = {from.x,    from.y, from.z,
                 shownFrom, way.x,  way.y,
                 way.z,     0,      std::numeric_limits<float>::infinity(),
                 ~0u,       0,      0};
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcIntersect1(scene, &context, &query);
    return query.ray.tfar;
}

std::string agreementWith(RTCScene scene) {
    int rays = 0, different = 0;
    for (int y = 0; y < height; y += 8)
        for (int x = 0; x < width; x += 8, ++rays) {
            const PickRay ray = rayThroughPixel({x, y});
            const auto ours = pickObject(ray);
            const float theirs = castByEmbree(scene, ray);
            different += ours ? std::abs(ours->distance - theirs) > 0.001f : std::isfinite(theirs);
        }
    return std::to_string(different) + " of " + std::to_string(rays) + " rays differ from Embree's";
}

void measureLargeScene(RTCDevice device) {
    for (int i = 0; i < maxSceneObjects; ++i)
        addRing(16, Vec3{float(i % 16), float(i / 16 % 8), float(i / 128)} * 7);
    lookAt(maxSceneObjects / 2 + 72, 150);
    RTCScene rays = embreeSceneOfCorners(device, cornersOfScene());
    measure(
        "pick among 2048 objects, a million faces", [] { keep(pickAnyObjectUnderCursor()); },
        agreementWith(rays));
    rtcReleaseScene(rays);
    measure("rubber band over a quarter of them", [] {
        deselectAllObjects();
        selectObjectsInRectangle({{width / 4, height / 4}, {width / 2, height * 3 / 4}});
    });
}

void measureLargeObject(RTCDevice device) {
    theScene.worldObjects.clear();
    addRing(380, {});
    theScene.worldObjects[0]->changed = 1;
    lookAt(0, 10);
    const std::vector<Vec3> corners = cornersOfScene();
    compare(
        "first pick after an edit of 288,800 faces", "Embree",
        [] { keep(pickAnyObjectUnderCursor()); },
        [&] {
            RTCScene rays = embreeSceneOfCorners(device, corners);
            keep(castByEmbree(rays, rayUnderCursor()));
            rtcReleaseScene(rays);
        },
        "Embree builds its scene on all cores, and casts one ray");
    editor.faceSelectionMode = true;
    measure("face click on it", selectFacesUnderCursor, "a frame is 16.7 ms");
}

const Group tools("tools", [] {
    startEditor();
    if (initRenderDevice(theRenderDevice, width, height)) {
        RTCDevice device = rtcNewDevice(nullptr);
        measureLargeScene(device);
        measureLargeObject(device);
        measureSelectedFaces();
        rtcReleaseDevice(device);
    }
    endEditor();
});

} // namespace
