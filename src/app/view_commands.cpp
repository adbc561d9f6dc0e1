#include "app/view_commands.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "dialogs/messages.h"
#include "editing/tools/pick_object.h"
#include "editing/vegetal_commands.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "scene/scene.h"

namespace korvane {
namespace {

void limitDrawing(int side) {
    SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object) return showMessageDialog(nothingToDo("This takes a current world object.").reason);
    computeObjectWorldGeometry(*object); // it may have moved since the last picture
    measureWorldBox(*object);
    const auto& box = object->worldBox;
    editor.drawLimit = {side < 0 ? box[2] : box[3], side * (editor.currentObjectIndex + 1)};
}

void setWireframe(bool on) {
    editor.wireframeMode = on;
    flagAllObjectsChanged(theScene);
}

// The least distance from its target at which the camera has all points in view, without a turn.
class FittingDistance {
public:
    FittingDistance() {
        updateOrbitCamera();
        toView_ = buildViewMatrix4({}, editor.cameraTarget - editor.cameraEye, 0);
    }

    void include(Vec3 point) {
        constexpr float margin = 1.05f;
        const RenderDevice& device = *theScene.renderDevice;
        const Vec3 p = transformDirectionMatrix4(point - editor.cameraTarget, toView_);
        const float halfSides[]{float(device.width) / 2, float(device.height) / 2};
        for (int axis = 0; axis < 2; ++axis)
            distance_ = std::max(distance_, std::abs(p[axis]) * margin * device.focalLength /
                                                    std::max(halfSides[axis], 1.0f) -
                                                p.z);
    }

    void include(const Object& object) {
        const Matrix4 placement = composePlacement(object).positions;
        for (const Vertex& vertex : object.vertices)
            include(transformPointMatrix4(vertex.localPosition, placement));
    }

    void include(const Vegetal& plant) {
        const Box box = vegetalPickVolume(plant);
        for (int corner = 0; corner < 8; ++corner)
            include(Vec3{(corner & 1 ? box.high : box.low).x, (corner & 2 ? box.high : box.low).y,
                         (corner & 4 ? box.high : box.low).z});
    }

    Result<void> use() const {
        if (distance_ <= 0) return notDone();
        editor.cameraDistance = std::max(distance_, nearestCamera());
        endOrbitOverTheTop();
        return {};
    }

private:
    Matrix4 toView_;
    float distance_ = 0;
};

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
void drawWireframe() {
    if (theScene.lightingShown) return showViewMessage("The lit view stays solid.");
    setWireframe(true);
}

Result<void> fitCurrentObject() {
    editor.offsetOfPicks = {}; // else it lies at the rim of the view
    FittingDistance distance;
    if (const SceneObject* object = currentObject()) distance.include(*object);
    if (const Vegetal* plant = currentVegetal()) distance.include(*plant);
    return distance.use();
}

Result<void> fitScene() {
    FittingDistance distance;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) distance.include(*object);
    for (const Vegetal& plant : theScene.vegetals) distance.include(plant);
    return distance.use();
}

} // namespace korvane
