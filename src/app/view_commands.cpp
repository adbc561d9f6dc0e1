#include "app/view_commands.h"

#include <algorithm>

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

} // namespace

void toggleEmptyObjects() { editor.emptyObjectsVisible = !editor.emptyObjectsVisible; }
void toggleExteriorObjects() { editor.exteriorObjectsVisible = !editor.exteriorObjectsVisible; }
void toggleCullInSelection() { editor.cullInSelection = !editor.cullInSelection; }

void dontDrawAbove() { limitDrawing(-1); }
void dontDrawBehind() { limitDrawing(1); }
void drawAllObjects() { editor.drawLimit.selector = 0; }

void drawSolid() { setWireframe(false); }
void drawWireframe() { setWireframe(true); }

void fitCurrentObject() {
    if (const SceneObject* object = currentObject())
        editor.cameraDistance = computeBoundingRadius(*object);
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
    editor.cameraDistance = std::min(lengthVec3(box.high - editor.cameraTarget),
                                     lengthVec3(box.low - editor.cameraTarget));
}

} // namespace korvane
