// Finds what lies under the pointer in the 3D view, as the last picture shows it. A pick changes
// nothing.
#pragma once

#include <cstdint>
#include <optional>

#include "core/box.h"
#include "platform/window.h"
#include "scene/scene.h"

namespace korvane {

struct PickRay {
    Vec3 start, direction; // of length 1
    float shownFrom = 0;   // what is nearer is cut away in the picture
};

PickRay rayThroughPixel(PixelPoint pixel);
PickRay rayUnderCursor();

struct PickedObject {
    int number = 0;
    bool added = false; // of the added objects, else of the world objects
    uint32_t face = 0;
    Vec3 point{}, normal{}; // in the world; the normal is on the viewer's side
    float distance = 0;

    SceneObject& object() const {
        return *(added ? theScene.addedObjects : theScene.worldObjects)[number];
    }
};

struct PickFilter {
    bool world = true, added = true;
};

// The nearest face that the view shows. Of equally near objects the first counts.
std::optional<PickedObject> pickObject(const PickRay& ray, PickFilter filter = {});
std::optional<PickedObject> pickAnyObjectUnderCursor(PickFilter filter = {});

// Whatever stands before the object.
std::optional<PickedObject> pickFaceOfCurrentObject(const PickRay& ray = rayUnderCursor());

// How far the ray goes until it meets a side of the box.
std::optional<float> distanceToBox(const PickRay& ray, const Box& box);
bool isRayHittingBox(const PickRay& ray, Vec3 centre, float side);

// Around all of a plant and its foot, with a margin.
Box vegetalPickVolume(const Vegetal& vegetal);

// Their numbers, or -1. The nearest plant, but the last light.
int pickVegetalUnderCursor();
int pickLightUnderCursor();

} // namespace korvane
