#include "editor/playback.h"

#include "core/object_geometry.h"

namespace korvane {

Vec3 playedPlace(const SceneObject& object) {
    return transformPointMatrix4({}, currentPlacement(object).positions);
}

void keepMeshUntilPlayEnds(const SceneObject& object) {
    playback.keptMeshes.try_emplace(&object, object.vertices, object.faces);
}

} // namespace korvane
