#include "app/view_commands.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"
#include "core/object_geometry.h"
#include "dialogs/messages.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

void limitDrawing(int side) {
    const SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object) return showNothingToDoMessage();
    const auto& box = object->worldBox;
    editor.drawLimit = {side < 0 ? box[2] : box[3], side * (editor.currentObjectIndex + 1)};
}

void setWireframe(bool on) {
    editor.wireframeMode = on;
    flagAllObjectsChanged(theScene);
}

// A ball of this radius about the camera's target then touches the nearer edges of the view.
void fitRadius(float radius) {
    const RenderDevice& device = *theScene.renderDevice;
    const float side = float(std::max(std::min(device.width, device.height), 1));
    if (radius > 0)
        editor.cameraDistance = radius * std::hypot(1.0f, 2 * device.focalLength / side);
}

} // namespace

void toggleEmptyObjects() { editor.emptyObjectsVisible = !editor.emptyObjectsVisible; }
void toggleExteriorObjects() { editor.exteriorObjectsVisible = !editor.exteriorObjectsVisible; }
void toggleCullInSelection() { editor.cullInSelection = !editor.cullInSelection; }

void toggleBooleanGhosts() { editor.booleanGhosts = !editor.booleanGhosts; }
void toggleExactBooleans() { editor.exactBooleans = !editor.exactBooleans; }

void dontDrawAbove() { limitDrawing(-1); }
void dontDrawBehind() { limitDrawing(1); }
void drawAllObjects() { editor.drawLimit.selector = 0; }

void drawSolid() { setWireframe(false); }
void drawWireframe() { setWireframe(true); }

void fitCurrentObject() {
    if (const SceneObject* object = currentObject()) fitRadius(computeBoundingRadius(*object));
}

void fitScene() {
    if (theScene.worldObjects.empty() && theScene.addedObjects.empty()) return;
    constexpr float far = 10'000'000;
    Box box{{far, far, far}, {-far, -far, -far}};
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            const float radius = object->boundingRadius = computeBoundingRadius(*object);
            const Vec3 reach{radius, radius, radius};
            box.include(object->position - reach);
            box.include(object->position + reach);
        }
    const Vec3 target = editor.cameraTarget;
    Vec3 farthest;
    for (int axis = 0; axis < 3; ++axis)
        farthest[axis] = std::max(box.high[axis] - target[axis], target[axis] - box.low[axis]);
    fitRadius(lengthVec3(farthest));
}

} // namespace korvane
