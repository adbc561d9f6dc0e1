#include "editing/stored_positions.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

#include "core/object_geometry.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

std::vector<SceneObject*> addedObjectsToEdit() {
    return editor.addedObjectMode ? objectsToEdit() : std::vector<SceneObject*>();
}

// The inverse of `rotateMatrix4EulerDegrees`. At a quarter turn about Y the angle about X is
// arbitrary, so the one about Z is taken from what it leaves.
Vec3 eulerDegreesOf(const Matrix4& m) {
    const float x = std::atan2(-m(1, 2), m(2, 2));
    const float y = std::atan2(m(0, 2), std::hypot(m(0, 0), m(0, 1)));
    const float c = std::cos(x), s = std::sin(x);
    const float z = std::atan2(c * m(1, 0) + s * m(2, 0), c * m(1, 1) + s * m(2, 1));
    return Vec3{x, y, z} * (180 / std::numbers::pi_v<float>);
}

} // namespace

Result<void> storePosition(int place) {
    return editEach(addedObjectsToEdit(), [&](SceneObject& object) {
        changeObject(object).storedPositions[place] = {object.position, object.rotation};
        return Result<void>();
    });
}

Result<void> readPosition(int place) {
    return editEach(addedObjectsToEdit(), [&](SceneObject& object) -> Result<void> {
        const auto& stored = object.storedPositions[place];
        if (!stored) return notDone();
        changePlacement(object).position = stored->position;
        object.rotation = stored->rotation;
        return {};
    });
}

void letStoredPositionsFollowPivot(SceneObject& object, Vec3 oldPosition, const Matrix4& oldAxes) {
    if (!object.hasStoredPositions()) return;
    const Matrix4 axes = composePlacement(object).normals;
    if (object.position == oldPosition && axes == oldAxes) return;

    const Matrix4 intoOldAxes = setMatrix4Transposed(oldAxes);
    const Vec3 shift = transformDirectionMatrix4(object.position - oldPosition, intoOldAxes);
    for (auto& stored : changeObject(object).storedPositions) {
        if (!stored) continue;
        Matrix4 turn;
        rotateMatrix4EulerDegrees(turn, stored->rotation);
        stored->position += transformDirectionMatrix4(shift, turn);
        if (axes != oldAxes) stored->rotation = eulerDegreesOf(axes * intoOldAxes * turn);
    }
}

} // namespace korvane
