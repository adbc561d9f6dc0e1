#include "editing/day_light_commands.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

std::optional<Vec3> dayLightVectorBackup;

void setDayLight(Vec3 direction) {
    changeSettings([=](Scene& scene) { scene.dayLightDirection = direction; });
    flagAllObjectsChanged(theScene); // the view shades them by it
}

int toCameraAngle(double radians) {
    constexpr int halfTurn = cameraFullTurn / 2;
    return int(radians * halfTurn / std::numbers::pi_v<float>);
}

} // namespace

void setDayLightFromCamera() {
    const Vec3 direction = editor.cameraTarget - editor.cameraEye;
    if (direction != Vec3{}) setDayLight(normalizeVec3(direction));
}

void turnCameraToDayLight() {
    const Vec3 toEye = -theScene.dayLightDirection;
    editor.cameraPitch = toCameraAngle(std::asin(std::clamp(double(toEye.y), -1.0, 1.0)));
    if (toEye.x != 0 || toEye.z != 0)
        editor.cameraYaw = toCameraAngle(std::atan2(double(toEye.x), double(toEye.z)));
}

void backupDayLightVector() { dayLightVectorBackup = theScene.dayLightDirection; }

Result<void> restoreDayLightVector() {
    if (!dayLightVectorBackup) return notDone();
    setDayLight(*dayLightVectorBackup);
    return {};
}

} // namespace korvane
