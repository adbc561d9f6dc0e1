#include "lighting/draw/glass.h"

#include <bit>
#include <utility>

#include "core/light.h"
#include "core/matrix_builders.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/halo.h"
#include "lighting/draw/mirrors.h"
#include "lighting/links.h"
#include "lighting/render_data.h"
#include "render/container_effects.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr int environmentTarget = firstOffScreenTarget;

// Of each of its two sides. Any more, and glass in a bright room is a white lump.
constexpr float transmitted = 0.85f, reflected = 0.25f;

// The flares are not dimmed: they are far brighter than a picture can tell.
void dimSurroundings(RenderDevice& device) {
    setCulling(device, false);
    setRenderMode(device, depthOff);
    setRenderMode(device, blendAlpha);
    setRenderMode(device, stageUntextured);
    drawScreenQuadColored(device, wholeTarget(device), {0, 0, 0, 1 - reflected});
}

void drawFlares(const Scene& scene, Vec3 from) {
    constexpr float lampRadius = 192 * 0.5f, sunRadius = 192 * 4, sunDistance = 100;
    RenderDevice& device = *scene.renderDevice;
    setCulling(device, false);
    setRenderMode(device, blendAdditive);
    setRenderMode(device, depthOff);
    for (const Light& light : scene.lights) drawHalo(device, light.position, lampRadius, 0);
    drawHalo(device, from - scene.dayLightDirection * sunDistance, sunRadius, 0);
}

void drawBackground(const SceneImage& image) {
    setCulling(image.device, false);
    setRenderMode(image.device, depthOff);
    setRenderMode(image.device, blendOff);
    setTextureStage0(image.device, image.backgroundTexture);
    drawScreenQuad(image.device, wholeTarget(image.device), image.backgroundColor);
}

// The cells around the object, with the camera that is set.
void renderEnvironmentFromObject(const SceneImage& image, const PlacedObject& glass) {
    const SceneImage plain{image.scene, image.device, glass.position};
    const ViewFrustum frustum = currentViewFrustum(image.device);
    std::vector<int> floodMarks(image.cells.size(), 1);
    if (glass.cell != noCell)
        floodMarks = floodVisibleCells(image.scene,
                                       std::array{findCellAtPoint(image.scene, glass.position)}, 1);
    setBaseState(plain);
    clearFrame(image.device);
    if (image.backgroundColor != Vec3{}) {
        drawBackground(image);
        setBaseState(plain);
    }
    for (size_t i = 0; i < image.cells.size(); ++i) {
        const PlacedCell& cell = image.cells[i];
        if (floodMarks[i] && cell.isShown &&
            isWorldObjectBoxVisible(frustum, worldBoxOf(*cell.object))) {
            setRenderMode(image.device, hasMirror(*cell.object) ? partsAllWithMirrors : partsAll);
            drawWorldObject(plain, cell);
        }
    }
    dimSurroundings(image.device);
    drawFlares(image.scene, glass.position);
}

void fillEnvironmentTarget(const SceneImage& image, const PlacedObject& glass, Vec3 towards) {
    RenderDevice& device = image.device;
    const auto look = [&](int target, bool square, const Matrix4& view) {
        setRenderMode(device, toTarget(target));
        device.settings.targetsLikeView = !square;
        setPerspectiveProjection(device);
        setViewMatrix(device, view);
    };
    const int target = device.renderTarget;
    const bool wasSquare = !device.settings.targetsLikeView;
    const Matrix4 view = device.viewMatrix, base = std::exchange(device.baseMatrix, {});
    const Matrix4 projection{device.d3dDevice->transform(TS_PROJECTION)}; // a mirror has its own
    look(environmentTarget, true, buildViewMatrix4(glass.position, towards, 0));
    renderEnvironmentFromObject(image, glass);
    device.baseMatrix = base;
    look(target, wasSquare, view);
    device.d3dDevice->setTransform(TS_PROJECTION, projection.m);
}

} // namespace

void drawGlass(const SceneImage& image, const PlacedObject& glass) {
    RenderDevice& device = image.device;
    const Vec3 towardsEye = transformPointMatrix4(image.eye, device.baseMatrix) - glass.position;
    fillEnvironmentTarget(image, glass, towardsEye);

    setBaseState(image);
    setWorldMatrix(device, glass.placement);
    VertexBufferContainer& main = *glass.object->litBuffers.main;
    setContainerEffectTexture(main, "Tex", textureSlots::white);
    setContainerEffectTexture(main, "Phong", phongTextureIndex);
    setContainerEffectViewProj(main, "VIEWPROJ");
    setContainerEffectWorld(main, "WORLD");
    setContainerEffectMatrix(main, "LIGHT",
                             device.baseMatrix * buildViewMatrix4({}, towardsEye, 0));
    setContainerEffectVector3(main, "Camera", image.eye);
    setContainerEffectScalar(main, "Color", transmitted);
    setRenderMode(device, depthReadOnly); // what is drawn later shows through too
    for (const bool isFarSide : {true, false}) {
        setCulling(device, isFarSide != image.drawingReflection);
        // Before walls and tables in its plane, but behind signs on it. Tables and signs have -0.5.
        const float bias = isFarSide ? -0.625f : -0.25f;
        device.d3dDevice->setRenderState(RS_SLOPESCALEDEPTHBIAS, std::bit_cast<uint32_t>(bias));
        drawContainer(device, &main);
    }
    setBaseState(image);
}

void drawGlassIntoSecondTarget(const SceneImage& image, const PlacedObject& glass) {
    setRenderMode(image.device, toTarget(firstOffScreenTarget + 1));
    setPerspectiveProjection(image.device);
    drawGlass(image, glass);
}

} // namespace korvane
