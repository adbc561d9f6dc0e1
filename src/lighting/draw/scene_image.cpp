#include "lighting/draw/scene_image.h"

#include <algorithm>
#include <span>
#include <utility>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/day_light.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"
#include "render/draw_container.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/scene_device.h"

namespace korvane {
namespace {

Vec3 rowOf(const Matrix4& m, int row) { return {m(row, 0), m(row, 1), m(row, 2)}; }

bool hasMoved(SceneObject& object, const Matrix4& placement) {
    return std::exchange(object.litBuffers.measuredPlacement, placement) != placement;
}

void applyViewTest(SceneImage& image) {
    image.frustum = currentViewFrustum(image.device, image.device.baseMatrix);
    for (PlacedCell& cell : image.cells)
        cell.isInView =
            cell.isShown && isWorldObjectBoxVisible(image.frustum, worldBoxOf(*cell.object));
}

bool isUnderTheSky(const Scene& scene, int cell) {
    if (cell != noCell) return isExterior(*scene.worldObjects[cell]);
    return scene.worldObjects.empty() ||
           std::ranges::any_of(scene.worldObjects,
                               [](const auto& each) { return isExterior(*each); });
}

} // namespace

PlacedObject placeAddedObject(Scene& scene, const SceneObject& object, const Matrix4& placement,
                              int cell) {
    constexpr Vec3 offTheGround{0, -0.5f, 0};
    const Vec3 position = rowOf(placement, 3);
    const float scale = std::max({lengthVec3(rowOf(placement, 0)), lengthVec3(rowOf(placement, 1)),
                                  lengthVec3(rowOf(placement, 2))});
    return {.object = &object,
            .placement = placement,
            .position = position,
            .radius = scale * object.boundingRadius,
            .cell = cell,
            .sunLit = isUnderTheSky(scene, cell) && isPointLit(scene, position + offTheGround),
            .castsShadow = object.castsShadow != 0};
}

SceneImage prepareSceneImage(Scene& scene, Vec3 eye, const std::vector<bool>& hidden) {
    const auto isHidden = [&](const SceneObject& object, size_t number) {
        return !object.visible || (number < hidden.size() && hidden[number]);
    };
    giveLightsToDevice(scene);
    SceneImage image{scene, *scene.renderDevice, eye};
    bool haveCellsMoved = false;
    image.cells.reserve(scene.worldObjects.size());
    for (int i = 0; i < scene.worldObjectCount(); ++i) {
        SceneObject& object = *scene.worldObjects[i];
        const Matrix4 placement = composePlacement(object).positions;
        if (hasMoved(object, placement)) {
            computeObjectWorldGeometry(object);
            measureWorldBox(object);
            haveCellsMoved = true;
        }
        const bool hides = isHidden(object, i);
        image.cells.push_back({&object, placement, hides,
                               !hides && isLightable(object) && object.attribute != kindProjector});
    }
    const bool areOnlyRoomsMarked = hidden.size() <= scene.worldObjects.size();
    std::vector<SceneObject*> moved;
    for (const auto& object : scene.addedObjects)
        if (hasMoved(*object, currentPlacement(*object).positions) || haveCellsMoved ||
            object->cellIndex >= scene.worldObjectCount())
            moved.push_back(object.get());
    constexpr size_t grain = 4; // a room may have many faces
    parallelForRanges(moved.size(), grain, [&](size_t begin, size_t end) {
        for (SceneObject* object : std::span(moved).subspan(begin, end - begin))
            object->cellIndex =
                findCameraCell(scene, rowOf(*object->litBuffers.measuredPlacement, 3));
    });
    size_t number = scene.worldObjects.size();
    for (const auto& object : scene.addedObjects) {
        const int cell = std::max(object->cellIndex, noCell);
        const bool goesWithRoom =
            cell != noCell &&
            (areOnlyRoomsMarked ? image.cells[cell].isHidden : !scene.worldObjects[cell]->visible);
        if (!isHidden(*object, number++) && !goesWithRoom)
            image.added.push_back(
                placeAddedObject(scene, *object, *object->litBuffers.measuredPlacement, cell));
    }
    applyViewTest(image);
    return image;
}

SceneImage mirroredSceneImage(const SceneImage& direct) {
    SceneImage image = direct;
    image.drawingReflection = true;
    applyViewTest(image);
    return image;
}

void setBaseState(const SceneImage& image) {
    RenderDevice& device = image.device;
    setRenderMode(device, passOpaque);
    if (image.drawingReflection) {
        setRenderMode(device, passStencilTestedWithDepth);
        setRenderMode(device, stencilWhereOne);
    }
    setRenderMode(device, blendOff);
    setRenderMode(device, depthLessEqual);
    setRenderMode(device, slopeDepthBias(0));
    setRenderMode(device, alphaTestOff);
    setRenderMode(device, lightingOff);
    setRenderMode(device, partsAll);
    setCulling(device, false);
}

void setCulling(RenderDevice& device, bool isReversed) {
    setRenderMode(device, isReversed ? cullClockwise : cullCounterClockwise);
}

void drawContainer(RenderDevice& device, VertexBufferContainer* container) {
    device.currentContainer = container;
    drawCurrentContainer(device);
    device.currentContainer = nullptr;
}

void drawWorldObject(const SceneImage& image, const PlacedCell& cell,
                     const std::optional<Matrix4>& mirror, VertexBufferContainer* instead) {
    const SceneObject& object = *cell.object;
    const bool isMirrored = image.drawingReflection != mirror.has_value();
    setCulling(image.device, (object.attribute != kindInterior) != isMirrored);
    setWorldMatrix(image.device, mirror ? cell.placement * *mirror : cell.placement);
    if (!instead) instead = object.litBuffers.render.get();
    drawAtDepthOf(image, cell, Layer::surface);
    drawContainer(image.device, instead ? instead : object.viewBuffer.get());
    drawAtTrueDepth(image);
}

// From here on all counts as closer to the eye by a part of the way, and stays where it was on the
// screen. The picture in a lake has a projection of its own.
static void drawCloser(const SceneImage& image, float part) {
    if (image.drawingReflection) return;
    Matrix4 projection = image.device.projectionMatrix;
    projection(2, 2) += (projection(2, 2) - 1) * part;
    projection(3, 2) += projection(3, 2) * part;
    image.device.d3dDevice->setTransform(TS_PROJECTION, projection.m);
}

void drawAtDepthOf(const SceneImage& image, const PlacedCell& cell, Layer layer) {
    constexpr float hair = 1e-4f; // of the way from the eye
    const int behind = cell.object->attribute == kindInterior ? 0 : 2;
    drawCloser(image, hair * float((layer == Layer::onSurface) - behind));
}

void drawAtTrueDepth(const SceneImage& image) { drawCloser(image, 0); }

ScreenRect wholeTarget(const RenderDevice& device) {
    const int height = getRenderTargetHeight(device);
    return {0, 0, float(device.renderTarget == mainRenderTarget ? device.width : height),
            float(height)};
}

float pixelsOfUnit(const RenderDevice& device) {
    return wholeTarget(device).height / float(device.height) * device.focalLength;
}

} // namespace korvane
