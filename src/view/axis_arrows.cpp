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

constexpr std::array<Vec3, 2> lightDirections{{{1, 1, 1}, {-1, 1, -1}}};
constexpr int firstLight = 666; // a scene with that many lamps gives them to the device again

} // namespace

void drawAxisArrows(RenderDevice& device, const Matrix4& placement, float scale) {
    constexpr std::array<Vec3, 3> turns{{{0, 90, 0}, {90, 0, 0}, {0, 180, 0}}};
    for (int i = 0; i < int(lightDirections.size()); ++i) {
        setDirectionalLight(device, firstLight + i, lightDirections[i], {1, 1, 1});
        enableLight(device, firstLight + i);
    }
    setRenderMode(device, lightingOn);
    setRenderMode(device, specularOn);
    setRenderMode(device, blendOff);
    for (int axis = 0; axis < 3; ++axis) {
        Matrix4 world;
        scaleMatrix4(world, {scale, scale, scale});
        rotateMatrix4EulerDegrees(world, turns[axis]);
        setWorldMatrix(device, world * placement);
        setTextureStage0(device, textureSlots::axisColours + axis);
        device.currentContainer = &arrowContainer();
        drawCurrentContainer(device);
    }
    setRenderMode(device, lightingOff);
    for (int i = 0; i < int(lightDirections.size()); ++i) applyLight(device, firstLight + i);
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
