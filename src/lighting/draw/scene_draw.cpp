#include "lighting/draw/scene_draw.h"

#include <algorithm>
#include <span>

#include "lighting/draw/added_objects.h"
#include "lighting/draw/carried_lights.h"
#include "lighting/draw/mirrors.h"
#include "lighting/draw/overlays.h"
#include "lighting/draw/panes.h"
#include "lighting/draw/stencil_shadows.h"
#include "render/lights.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

// Where faces of two rooms coincide, the nearer room shows. Beginning with it saves shading all
// that it hides, but the horizons of displacement mapping must be drawn on their own depth again.
void drawRooms(const SceneImage& image) {
    std::vector<const PlacedCell*> rooms;
    for (const PlacedCell& cell : image.cells)
        if (cell.isInView && cell.object->attribute == kindInterior) rooms.push_back(&cell);
    std::ranges::stable_sort(rooms, std::ranges::greater(), [&](const PlacedCell* room) {
        return lengthVec3(transformPointMatrix4(room->object->position, image.device.baseMatrix) -
                          image.eye);
    });
    if (!image.scene.displacementMapping) {
        std::reverse(rooms.begin(), rooms.end());
        setRenderMode(image.device, depthLess);
    }
    setRenderMode(image.device, partsOpaque);
    for (const PlacedCell* room : rooms) drawWorldObject(image, *room);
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

// Shadows of plants and pictures of projectors.
void drawOverlays(const SceneImage& image, std::span<const PlacedCell> cells, Receivers receivers,
                  bool withStencilShadows) {
    if (image.drawingReflection) return;
    if (withStencilShadows) renderVegetalShadowPass(image, cells, receivers);
    renderLightmapPass(image, cells, receivers);
}

// Last, so that all else shows through. What lies on a pane comes with it, and so before the fire
// in front of it.
void drawPanesAndGlass(const SceneImage& image, bool withStencilShadows) {
    // As if the scene were not mirrored.
    PanesFarToNear panes(image.device, transformPointMatrix4(image.eye, image.device.baseMatrix));
    for (const PlacedCell& cell : image.cells)
        if (cell.isInView && hasPanes(image, *cell.object))
            panes.addThoseOf(*cell.object, [&image, &cell, withStencilShadows](RenderPreset parts) {
                setRenderMode(image.device, parts);
                drawWorldObject(image, cell);
                if (parts == partsAsPanes)
                    drawOverlays(image, {&cell, 1}, Receivers::panes, withStencilShadows);
            });
    for (const PlacedObject& placed : image.added)
        if (image.isInView(placed) && (placed.object->attribute == kindGlass ||
                                       hasBlendedParts(placed.object->litBuffers.main.get())))
            panes.add(*placed.object, placed.placement, [&image, &placed](RenderPreset parts) {
                if (parts == partsAsBars && placed.object->attribute == kindGlass) return;
                setRenderMode(image.device, parts);
                // The colours of bars lie at the depth of these, which a mirror rounds otherwise.
                const bool mayMiss = image.drawingReflection && parts == partsAsPanes;
                setRenderMode(image.device, slopeDepthBias(1 + mayMiss));
                drawAddedObject(image, placed); // glass ends in the base state
                setRenderMode(image.device, slopeDepthBias(0));
            });
    panes.draw(image.withParticles && !image.drawingReflection);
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

    drawOverlays(image, image.cells, Receivers::opaque, withStencilShadows);
    for (const PlacedCell& cell : image.cells) // the surfaces of mirrors are there by now
        if (hasMirror(*cell.object) && !hasPanes(image, *cell.object))
            drawOverlays(image, {&cell, 1}, Receivers::panes, withStencilShadows);
    withCarriedLights = withCarriedLights && !image.drawingReflection;
    if (withCarriedLights) renderBumpPass(image, Receivers::opaque);
    drawPanesAndGlass(image, withStencilShadows);
    if (withCarriedLights) renderBumpPass(image, Receivers::panes);
    setWorldMatrix(image.device, {});
}

} // namespace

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
