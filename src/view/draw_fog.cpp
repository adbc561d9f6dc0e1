#include "view/draw_fog.h"

#include <cmath>
#include <numbers>

#include "editor/editor_state.h"
#include "lighting/draw/scene_image.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/fog.h"

namespace korvane {
namespace {

// In the plane of x and z, -π to π.
float headingAngleBetweenPoints(Vec3 from, Vec3 to) {
    return std::atan2(to.z - from.z, to.x - from.x);
}

// The texture goes twice across the view, and stays behind when the camera turns.
void drawFogLayer(RenderDevice& device, float depth) {
    constexpr float pi = std::numbers::pi_v<float>, opacity = 0.15f;
    if (!(depth > device.nearPlane) || !std::isfinite(depth)) return;
    const Vec4 projected = projectPointMatrix4({0, 0, depth, 1}, device.projectionMatrix);
    const ScreenRect whole = wholeTarget(device);
    const float u =
        (pi - headingAngleBetweenPoints(editor.cameraEye, editor.cameraTarget)) / (2 * pi);
    const float v = whole.height * depth / (device.focalLength * 10);
    const auto [red, green, blue] = fog.fogColor;

    setRenderMode(device, stageUntextured);
    setRenderMode(device, depthOn);
    setRenderMode(device, blendAlpha);
    setRenderMode(device, cullCounterClockwise);
    setTextureStage0(device, fog.fogTexture);
    drawScreenQuadUV(device, projected.z / projected.w,
                     {0, 0, whole.width, whole.height, u - 1, -v, u + 1, v},
                     {float(red) / 100, float(green) / 100, float(blue) / 100, opacity});
    setRenderMode(device, blendOff);
}

} // namespace

void drawFogBackdrop(RenderDevice& device) {
    if (fog.fogEnabled) drawFogLayer(device, 1.9f * fog.fogFar);
}

void drawFogLayers(RenderDevice& device) {
    constexpr int layers = 25;
    if (!fog.fogEnabled) return;
    for (int k = layers; k >= 1; --k)
        drawFogLayer(device, std::lerp(fog.fogNear, fog.fogFar, float(k) / layers));
}

} // namespace korvane
