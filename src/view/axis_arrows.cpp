#include "view/axis_arrows.h"

#include "core/matrix_builders.h"
#include "modelling/primitives.h"
#include "render/draw_container.h"
#include "render/lights.h"
#include "render/object_containers.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"

namespace korvane {
namespace {

// Along the z axis.
VertexBufferContainer& arrowContainer() {
    static VertexBufferContainer arrow;
    if (arrow.indexCount == 0)
        if (const auto mesh = buildArrowMesh(1.5f, 0.025f, 8))
            buildContainerFromObject(arrow, withNormal | withUv | uvFromVertices, *mesh);
    return arrow;
}

constexpr std::array<Vec3, 2> lightDirections{
    {{0.577f, 0.577f, 0.577f}, {-0.577f, 0.577f, -0.577f}}};

// For a moment the arrows have the first lights, which always shine; those of the scene stay on
// record.
void lendLights(RenderDevice& device) {
    for (int light = 0; light < int(lightDirections.size()); ++light) {
        const auto [x, y, z] = lightDirections[light];
        device.d3dDevice->setLight(light, {.directional = true,
                                           .place = {x, y, z},
                                           .diffuse = {1, 1, 1},
                                           .specular = {1, 1, 1},
                                           .range = 0,
                                           .attenuation = 0});
        device.d3dDevice->lightEnable(light, true);
    }
}

void giveLightsBack(RenderDevice& device) {
    for (int light = 0; light < int(lightDirections.size()); ++light) {
        const bool wasEnabled = device.renderLights[light].enabled;
        applyLight(device, light);
        if (wasEnabled) enableLight(device, light);
    }
}

} // namespace

void drawAxisArrows(RenderDevice& device, const Matrix4& placement) {
    constexpr std::array<Vec3, 3> turns{{{0, 90, 0}, {90, 0, 0}, {0, 180, 0}}};
    lendLights(device);
    setRenderMode(device, lightingOn);
    setRenderMode(device, specularOn);
    setRenderMode(device, blendOff);
    for (int axis = 0; axis < 3; ++axis) {
        Matrix4 world;
        rotateMatrix4EulerDegrees(world, turns[axis]);
        setWorldMatrix(device, world * placement);
        setTextureStage0(device, textureSlots::axisColours + axis);
        device.currentContainer = &arrowContainer();
        drawCurrentContainer(device);
    }
    setRenderMode(device, lightingOff);
    giveLightsBack(device);
}

void drawDirectionArrow(RenderDevice& device, Vec3 from, Vec3 to, float size, int texture) {
    if (from == to) return;
    Matrix4 world;
    scaleMatrix4(world, {0.5f, 0.5f, size / 2});
    orientMatrix4ZToDirection(world, from, to - from);
    setRenderMode(device, cullCounterClockwise);
    setWorldMatrix(device, world);
    setTextureStage0(device, texture);
    device.currentContainer = &arrowContainer();
    drawCurrentContainer(device);
    setWorldMatrix(device, {});
}

} // namespace korvane
