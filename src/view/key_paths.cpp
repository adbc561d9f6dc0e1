#include "view/key_paths.h"

#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "view/axis_arrows.h"

namespace korvane {
namespace {

constexpr Colour pathColour{0.8f, 0.8f, 0.4f};
constexpr int green = textureSlots::axisColours + 1, blue = textureSlots::axisColours + 2;

void drawPath(RenderDevice& device, Vec3 from, Vec3 to) {
    setRenderMode(device, stageUntextured);
    if (from != to) drawLine3D(device, from, to, pathColour);
}

void drawCameraKeys(RenderDevice& device, const std::vector<CameraKey>& keys) {
    for (size_t k = 1; k < keys.size(); ++k) {
        // From within, an arrow is a ring in the middle of the view.
        if (lengthVec3(keys[k].eye - editor.cameraEye) > device.nearPlane)
            drawDirectionArrow(device, keys[k].eye, keys[k].target, 1, green);
        drawPath(device, keys[k].eye, keys[k - 1].eye);
        drawPath(device, keys[k].target, keys[k - 1].target);
    }
}

void drawObjectKeys(RenderDevice& device, const std::vector<PlacementKey>& keys) {
    constexpr Vec3 up{0, -0.25f, 0};
    for (size_t k = 1; k < keys.size(); ++k) {
        Matrix4 turn;
        rotateMatrix4EulerDegrees(turn, keys[k].rotation);
        const Vec3 at = keys[k].position;
        drawDirectionArrow(device, at, at + transformDirectionMatrix4(up, turn), 0.5f, blue);
        drawPath(device, at, keys[k - 1].position);
    }
}

} // namespace

void drawAnimationKeyPaths(const Scene& scene) {
    if (scene.animation.keyCount == 0) return;
    RenderDevice& device = *scene.renderDevice;
    setWorldMatrix(device, {});
    drawCameraKeys(device, scene.animation.cameraKeys);
    const SceneObject *current = currentObject(), *second = secondObject();
    if (current) drawObjectKeys(device, current->animationKeys.keys);
    if (second && second != current) drawObjectKeys(device, second->animationKeys.keys);
}

} // namespace korvane
