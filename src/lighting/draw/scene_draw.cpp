#include "lighting/draw/scene_draw.h"

#include <algorithm>

#include "lighting/cell_boxes.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/carried_lights.h"
#include "lighting/draw/mirrors.h"
#include "lighting/draw/overlays.h"
#include "lighting/draw/particles.h"
#include "lighting/draw/stencil_shadows.h"
#include "render/lights.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

// One of the two.
struct Distant {
    float distance = 0;
    const PlacedCell* cell = nullptr;
    const PlacedObject* added = nullptr;
};

float distanceTo(const SceneImage& image, Vec3 place) {
    return lengthVec3(transformPointMatrix4(place, image.device.baseMatrix) - image.eye);
}

void sortFarToNear(std::vector<Distant>& list) {
    std::stable_sort(list.begin(), list.end(),
                     [](const Distant& a, const Distant& b) { return a.distance > b.distance; });
}

// Where faces of two rooms coincide, the nearer room shows. Beginning with it saves shading all
// that it hides, but the horizons of displacement mapping must be drawn on their own depth again.
void drawRooms(const SceneImage& image) {
    std::vector<Distant> rooms;
    for (const PlacedCell& cell : image.cells)
        if (cell.isInView && cell.object->attribute == kindInterior)
            rooms.push_back({distanceTo(image, cell.object->position), &cell});
    sortFarToNear(rooms);
    if (!image.scene.displacementMapping) {
        std::reverse(rooms.begin(), rooms.end());
        setRenderMode(image.device, depthLess);
    }
    setRenderMode(image.device, partsOpaque);
    for (const Distant& room : rooms) drawWorldObject(image, *room.cell);
    setBaseState(image);
}

// The surfaces of mirrors lie over their reflection before shadows fall on them.
void drawBodies(const SceneImage& image) {
    for (const RenderPreset parts : {partsOpaque, partsAsMirrors}) {
        setRenderMode(image.device, parts);
        for (const PlacedCell& cell : image.cells) {
            if (!cell.isInView || cell.object->attribute == kindInterior) continue;
            if (parts == partsOpaque || (hasMirror(*cell.object) && !image.drawingReflection))
                drawWorldObject(image, cell);
        }
    }
    setBaseState(image);
}

void drawOpaqueAddedObjects(const SceneImage& image) {
    setRenderMode(image.device, slopeDepthBias(1));
    setRenderMode(image.device, partsOpaque);
    for (const PlacedObject& placed : image.added)
        if (placed.object->attribute != kindGlass && image.isInView(placed))
            drawAddedObject(image, placed);
    setBaseState(image);
}

bool hasPanes(const SceneImage& image, const SceneObject& cell) {
    const bool showsRoomMirrors =
        image.withMirrors && image.device.hasStencil && !image.drawingReflection;
    if (hasMirror(cell) && (cell.attribute == kindExterior || showsRoomMirrors)) return false;
    const auto& buffers = cell.litBuffers.render ? cell.litBuffers.render : cell.viewBuffer;
    return hasBlendedParts(buffers.get());
}

// Last, so that all else shows through.
void drawPanesAndGlass(const SceneImage& image) {
    std::vector<Distant> clear;
    const Vec3 eye = transformPointMatrix4(image.eye, image.device.baseMatrix);
    for (const PlacedCell& cell : image.cells) {
        if (!cell.isInView || !hasPanes(image, *cell.object)) continue;
        clear.push_back({distanceOfPanes(*cell.object, eye), &cell});
    }
    for (const PlacedObject& placed : image.added)
        if (image.isInView(placed) && (placed.object->attribute == kindGlass ||
                                       hasBlendedParts(placed.object->litBuffers.main.get())))
            clear.push_back({distanceTo(image, placed.position), nullptr, &placed});
    sortFarToNear(clear);
    ParticlesAmongPanes particles(image.device);
    const bool withParticles = image.withParticles && !image.drawingReflection;
    for (const auto& [distance, cell, added] : clear) {
        if (withParticles) particles.drawBeyond(distance);
        setRenderMode(image.device, partsAsPanes);
        if (cell)
            drawWorldObject(image, *cell);
        else
            drawAddedObject(image, *added); // glass ends in the base state
    }
    if (withParticles) particles.drawRest();
    setBaseState(image);
}

void drawImage(const SceneImage& image, bool withStencilShadows, bool withCarriedLights) {
    setAmbientLight(image.device, rgbOf(image.scene.ambientColor));
    setBaseState(image);
    drawRooms(image);
    if (!image.drawingReflection) drawRoomMirrors(image);
    drawBodies(image);
    drawOpaqueAddedObjects(image);
    if (withStencilShadows && !image.drawingReflection) drawStencilShadows(image);
    for (const PlacedFigure& figure : image.figures) figure.draw(image);

    const auto drawOnSurfaces = [&](Receivers receivers) {
        if (image.drawingReflection) return;
        if (withStencilShadows) renderVegetalShadowPass(image, receivers);
        renderLightmapPass(image, receivers);
        if (withCarriedLights) renderBumpPass(image, receivers);
    };
    drawOnSurfaces(Receivers::opaque);
    drawPanesAndGlass(image);
    drawOnSurfaces(Receivers::panes);
    setWorldMatrix(image.device, {});
}

} // namespace

float distanceOfPanes(const Object& cell, Vec3 eye) {
    const Box box = worldBoxOf(cell);
    const float depth = cell.attribute == kindInterior ? lengthVec3(box.high - box.low) / 2 : 0;
    return lengthVec3(centreOf(box) - eye) + depth;
}

void renderSceneObjects(const SceneImage& image, bool withStencilShadows) {
    drawImage(image, withStencilShadows, false);
}

void drawLitScene(const SceneImage& image, bool withStencilShadows) {
    if (renderReflectionPass(image)) {
        const SceneImage mirrored = mirroredSceneImage(image);
        setBaseState(mirrored);
        if (image.drawSky) image.drawSky(mirrored);
        renderSceneObjects(mirrored, false);
        renderReflectiveSurfaces(image);
    }
    drawImage(image, withStencilShadows, true);
}

} // namespace korvane
