#include "editing/lit_meshes.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "core/object_geometry.h"
#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "lighting/lit_scene.h"
#include "lighting/render_data.h"

namespace korvane {
namespace {

void transformPart(std::shared_ptr<const Object>& part, const Matrix4& change) {
    if (!part) return;
    Object moved = copyWholeObject(*part);
    applyMatrixToObject(moved, {change, change});
    part = std::make_shared<const Object>(std::move(moved));
}

} // namespace

void letLightingFollowPivot(SceneObject& object, const Matrix4& change) {
    if (!theScene.lightingComputed || change == Matrix4{}) return;
    if (!object.part) return;
    noteForUndo([number = numberOf(object), part = object.part, groupedPart = object.groupedPart] {
        SceneObject& moved = *theScene.worldObjects[number];
        moved.part = part;
        moved.groupedPart = groupedPart;
        moved.litBuffers = {};
    });
    transformPart(object.part, change);
    transformPart(object.groupedPart, change);
    object.litBuffers = {};
}

void forgetLitShape(SceneObject& object) {
    theScene.renderDevice->currentContainer = nullptr;
    object.litBuffers.main = nullptr;
}

void completeLitBuffers() {
    if (!theScene.lightingComputed) return;
    for (const auto& added : theScene.addedObjects)
        if (!added->litBuffers.main) buildAddedObjectRenderData(theScene, *added);

    const auto lacksBuffers = [](const auto& object) {
        return object->part && !object->litBuffers.render;
    };
    if (std::ranges::none_of(theScene.worldObjects, lacksBuffers)) return;
    const auto litCounts = theScene.litCounts;
    finishLitScene(theScene);
    theScene.litCounts = litCounts; // edits since then still count
}

} // namespace korvane
