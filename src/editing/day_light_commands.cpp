#include "editing/day_light_commands.h"

#include <optional>

#include "editing/edit_objects.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"

namespace korvane {
namespace {

std::optional<Vec3> dayLightVectorBackup;

void setDayLight(Vec3 direction) {
    changeSettings([=](Scene& scene) { scene.dayLightDirection = direction; });
    flagAllObjectsChanged(theScene); // the view shades them by it
}

} // namespace

void setDayLightFromCamera() {
    const Vec3 direction = editor.cameraTarget - editor.cameraEye;
    if (direction != Vec3{}) setDayLight(normalizeVec3(direction));
}

void turnCameraToDayLight() { turnOrbitCamera(-theScene.dayLightDirection); }

void backupDayLightVector() { dayLightVectorBackup = theScene.dayLightDirection; }

Result<void> restoreDayLightVector() {
    if (!dayLightVectorBackup) return notDone();
    setDayLight(*dayLightVectorBackup);
    return {};
}

} // namespace korvane
