#include "editor/playback.h"

#include "core/object_geometry.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

void follow(int number, Vec3& place) {
    if (const SceneObject* object = findObject(theScene.addedObjects, number))
        place = playedPlace(*object);
}

} // namespace

Vec3 playedPlace(const SceneObject& object) {
    return transformPointMatrix4({}, currentPlacement(object).positions);
}

void keepMeshUntilPlayEnds(const SceneObject& object) {
    playback.keptMeshes.try_emplace(&object, object.vertices, object.faces);
}

void followAddedObjectsWithCamera() {
    follow(playback.cameraAddedIndex, editor.cameraEye);
    follow(playback.targetAddedIndex, editor.cameraTarget);
}

} // namespace korvane
