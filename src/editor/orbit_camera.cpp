#include "editor/orbit_camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "scene/scene.h"

namespace korvane {
namespace {

double toRadians(int angle) {
    return float(angle) * (2 * std::numbers::pi_v<float>) / cameraFullTurn;
}

int toCameraAngle(double radians) {
    return int(std::lround(radians * cameraFullTurn / (2 * std::numbers::pi)));
}

// At the target itself there would be no way to look.
constexpr float leastDistance = 0.1f;

Vec3 offsetFromTarget() {
    const double yaw = toRadians(editor.cameraYaw), pitch = toRadians(editor.cameraPitch);
    return Vec3{float(std::sin(yaw) * std::cos(pitch)), float(std::sin(pitch)),
                float(std::cos(yaw) * std::cos(pitch))} *
           (editor.cameraDistance ? editor.cameraDistance : leastDistance);
}

// What has no place of its own leaves the camera where it is.
void setViewTargetToCurrentItem() {
    Vec3& position = editor.cameraItemPosition;
    int& current = editor.currentObjectIndex;
    if (editor.vegetalEditMode) {
        if (current >= 0 && current < int(theScene.vegetals.size()))
            position = theScene.vegetals[current].position;
        return;
    }
    const bool added = editor.addedObjectMode || theScene.worldObjects.empty();
    const ObjectList& list = added ? theScene.addedObjects : theScene.worldObjects;
    if (list.empty()) {
        if (theScene.worldObjects.empty()) position = {};
        return;
    }
    if (!findObject(list, current)) current = 0;
    const bool isFocus = editor.animationPlayState && added && current == playback.focusAddedIndex;
    position = isFocus ? playedPlace(*list[current]) : list[current]->position;
}

void follow(int number, Vec3& place) {
    if (const SceneObject* object = findObject(theScene.addedObjects, number))
        place = playedPlace(*object);
}

constexpr float nearestToMost = 1.5f;

} // namespace

float nearestCamera() {
    const float radius = currentObject() ? computeBoundingRadius(*currentObject()) : 0;
    return radius > 0 ? std::min(2 * radius, nearestToMost) : nearestToMost;
}

float closeUpScale() {
    const bool isNear = !editor.animationPlayState && editor.cameraDistance > 0;
    return isNear ? std::min(editor.cameraDistance / nearestToMost, 1.0f) : 1;
}

void updateOrbitCamera() {
    setViewTargetToCurrentItem();
    if (editor.itemOfCameraKey && editor.itemOfCameraKey != currentObject()) {
        editor.itemOfCameraKey = nullptr;
        editor.cameraPanOffset = {};
    }
    const bool isPicking = editor.multipleSelectionMode && !editor.animationPlayState;
    if (!isPicking || editor.itemOfPicks != currentObject()) editor.offsetOfPicks = {};
    editor.cameraTarget = editor.cameraItemPosition + editor.cameraPanOffset + editor.offsetOfPicks;
    editor.cameraEye = editor.cameraTarget + offsetFromTarget();
}

void turnOrbitCamera(Vec3 toEye) {
    const double level = std::hypot(double(toEye.x), double(toEye.z));
    editor.cameraPitch = toCameraAngle(std::atan2(double(toEye.y), level));
    if (level != 0) editor.cameraYaw = toCameraAngle(std::atan2(double(toEye.x), double(toEye.z)));
}

void endOrbitOverTheTop() {
    constexpr int halfTurn = cameraFullTurn / 2;
    const int pitch = editor.cameraPitch % cameraFullTurn;
    if (std::abs(std::abs(pitch) - halfTurn) >= halfTurn / 2) return;
    editor.cameraPitch = (pitch < 0 ? -halfTurn : halfTurn) - pitch;
    editor.cameraYaw += halfTurn;
}

void keepViewForPicks() {
    const Vec3 target = editor.cameraTarget;
    editor.offsetOfPicks = {};
    updateOrbitCamera();
    editor.itemOfPicks = currentObject();
    editor.offsetOfPicks = target - editor.cameraTarget;
    updateOrbitCamera();
}

void moveOrbitCamera(Vec3 eye, Vec3 target) {
    setViewTargetToCurrentItem();
    editor.itemOfCameraKey = currentObject();
    editor.cameraPanOffset = target - editor.cameraItemPosition;
    editor.offsetOfPicks = {};
    editor.cameraDistance = lengthVec3(eye - target);
    turnOrbitCamera(eye - target);
    updateOrbitCamera();
}

void placeCamera() {
    if (!editor.animationPlayState || !editor.cameraRenderParam) updateOrbitCamera();
    follow(playback.cameraAddedIndex, editor.cameraEye);
    follow(playback.targetAddedIndex, editor.cameraTarget);
}

bool isInPicture(Vec3 point) {
    const RenderDevice& device = *theScene.renderDevice;
    const Vec3 p = transformDirectionMatrix4(
        point - editor.cameraEye, buildViewMatrix4({}, editor.cameraTarget - editor.cameraEye, 0));
    return p.z > 0 && std::abs(p.x) * device.focalLength * 2 <= float(device.width) * p.z &&
           std::abs(p.y) * device.focalLength * 2 <= float(device.height) * p.z;
}

} // namespace korvane
