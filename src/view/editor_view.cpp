#include "view/editor_view.h"

#include <algorithm>
#include <functional>
#include <numbers>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/tools/view_edit_tool.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "editor/playback.h"
#include "editor/shown_objects.h"
#include "lighting/draw/halo.h"
#include "lighting/draw/panes.h"
#include "lighting/draw/plants.h"
#include "lighting/draw/scene_draw.h"
#include "lighting/draw/skinned_objects.h"
#include "lighting/view_tests.h"
#include "platform/tooltip.h"
#include "render/bitmap_font.h"
#include "render/lights.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/textures.h"
#include "render/transforms.h"
#include "view/axis_arrows.h"
#include "view/draw_bones.h"
#include "view/draw_clones.h"
#include "view/draw_fog.h"
#include "view/draw_object.h"
#include "view/key_paths.h"
#include "view/metaball_preview.h"
#include "view/play_overlays.h"
#include "view/selection_box.h"

namespace korvane {
namespace {

// Scripts may size what they place, and the marks of the current object reach beyond its mesh.
bool mayBeInView(const ViewFrustum& frustum, const SceneObject& object) {
    constexpr float margin = 1.5f; // for the glow of a projector
    return (editor.animationPlayState && object.matrixMode == placedByWorldMatrix) ||
           &object == currentObject() ||
           isPointInViewFrustum(frustum, object.position, object.boundingRadius + margin);
}

// An object with morph frames is played by its clones, and a room takes with it what it holds.
bool isWorldObjectPlayed(const SceneObject& object) {
    if (!editor.animationPlayState) return true;
    return object.visible && (isDrawnSkinned(object) || object.morphFrames.empty());
}

bool isAddedObjectPlayed(const Scene& scene, const SceneObject& object, bool anyRoomIsHidden) {
    if (!object.visible || !anyRoomIsHidden) return object.visible;
    const SceneObject* cell =
        findObject(scene.worldObjects, findCameraCell(scene, object.position));
    return !cell || cell->visible;
}

void drawFigure(Scene& scene, SceneObject& figure) {
    auto& device = *scene.renderDevice->d3dDevice;
    device.setRenderState(RS_FILLMODE, editor.wireframeMode ? FILL_WIREFRAME : FILL_SOLID);
    drawSkinnedObject(scene, figure, drawnPlacement(figure), composeBoneMatrices(*figure.skeleton));
    device.setRenderState(RS_FILLMODE, FILL_SOLID);
}

// Calls draw(object, number, added), for those that bones move too.
template <class Draw>
void forEachDrawnObject(Scene& scene, const Draw& draw) {
    const ViewFrustum frustum = currentViewFrustum(*scene.renderDevice);
    for (int i = 0; i < scene.worldObjectCount(); ++i) {
        SceneObject& object = *scene.worldObjects[i];
        if (isWorldObjectShown(i) && isWorldObjectPlayed(object) &&
            (isDrawnSkinned(object) || mayBeInView(frustum, object)))
            draw(object, i, false);
    }
    const bool anyRoomIsHidden = !std::ranges::all_of(scene.worldObjects, &SceneObject::visible);
    for (int i = 0; i < scene.addedObjectCount(); ++i)
        if (isAddedObjectShown(i) &&
            isAddedObjectPlayed(scene, *scene.addedObjects[i], anyRoomIsHidden) &&
            mayBeInView(frustum, *scene.addedObjects[i]))
            draw(*scene.addedObjects[i], i, true);
}

void drawObjects(Scene& scene, bool withMarks) {
    RenderDevice& device = *scene.renderDevice;
    std::vector<int> projectors; // their glow has no depth, and what comes later would cover it
    forEachDrawnObject(scene, [&](SceneObject& object, int number, bool added) {
        if (added)
            drawAddedEditorObject(device, object, number, withMarks);
        else if (isDrawnSkinned(object))
            drawFigure(scene, object);
        else if (object.attribute == kindProjector)
            projectors.push_back(number);
        else
            drawEditorObject(device, object, number, withMarks);
    });
    for (const int number : projectors)
        drawEditorObject(device, *scene.worldObjects[number], number, withMarks);
    setRenderMode(device, cullCounterClockwise);
    drawClones(scene);
}

// What stands behind them is there by now.
void drawPanes(Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    PanesFarToNear panes(device, editor.cameraEye);
    forEachDrawnObject(scene, [&](const SceneObject& object, int number, bool added) {
        if (!hasBlendedParts(object.viewBuffer.get()) || (!added && isDrawnSkinned(object))) return;
        const auto draw = [&device, &object, number, added](RenderPreset parts) {
            drawEditorPanes(device, object, number, added, parts);
        };
        if (added)
            panes.add(object, drawnPlacement(object), draw);
        else
            panes.addThoseOf(object, draw);
    });
    for (ClonePanes& clone : panesOfClones(scene))
        panes.add(clone.object, clone.placement, std::move(clone.draw));
    panes.draw(editor.animationPlayState);
    setRenderMode(device, cullCounterClockwise);
    setRenderMode(device, blendOff);
}

// In the editor.
PlantLight whiteLight(Vec3 place) {
    constexpr Vec3 light{-25, -20, -25};
    // Further out, the light would only graze a plant; it follows from there on.
    constexpr float litField = 50;
    const float beyond = 1 - litField / std::max(lengthVec3(place), litField);
    return {light + place * beyond, {1, 1, 1}, {0.2f, 0.2f, 0.2f}};
}

// Those that the user works on stay solid.
void drawVegetal(Scene& scene, int number) {
    Device3d& device = *scene.renderDevice->d3dDevice;
    const bool isSelected = editor.vegetalEditMode && (number == editor.currentObjectIndex ||
                                                       number == editor.secondObjectIndex);
    device.setRenderState(RS_FILLMODE,
                          editor.wireframeMode && !isSelected ? FILL_WIREFRAME : FILL_SOLID);
    const Vegetal& plant = scene.vegetals[number];
    drawPlant(scene, plant, editor.cameraEye, whiteLight(plant.position));
    device.setRenderState(RS_FILLMODE, FILL_SOLID);
}

SceneImage drawLitObjects(Scene& scene, bool mainPass) {
    SceneImage image = prepareSceneImage(scene, editor.cameraEye, hiddenObjects());
    placeSkinnedObjects(image, editor.shadowsEnabled);
    placeClones(image, editor.shadowsEnabled);
    placePlants(image);
    image.withParticles = editor.animationPlayState;
    image.withBackdrop = isSkyShown(); // and not the grid
    image.drawSky = [](const SceneImage& mirrored) { drawSkyDome(mirrored.device, true, true); };
    if (mainPass)
        drawLitScene(image, editor.shadowsEnabled);
    else
        renderSceneObjects(image, editor.shadowsEnabled);
    return image;
}

void drawCurrentItem(const Scene& scene) {
    RenderDevice& device = *scene.renderDevice;
    const int current = editor.currentObjectIndex;
    const bool isPlant = editor.vegetalEditMode;
    if (isPlant ? current < 0 || current >= int(scene.vegetals.size()) : !currentObject()) return;

    Matrix4 placement;
    if (isPlant)
        translateMatrix4(placement, scene.vegetals[current].position);
    else
        placement = drawnPlacement(*currentObject());
    drawAxisArrows(device, placement, closeUpScale());

    setWorldMatrix(device, {});
    if (isPlant)
        drawVegetalSelection(device, scene.vegetals[current]);
    else
        drawSelectionBox(device, *currentObject(), placement);
}

void drawCircle(RenderDevice& device, Vec2 middle, float radius, Colour colour) {
    constexpr int sides = 32;
    const auto point = [&](int k) {
        const float angle = float(k) * 2 * std::numbers::pi_v<float> / sides;
        return middle + Vec2{std::cos(angle), std::sin(angle)} * radius;
    };
    for (int k = 0; k < sides; ++k) drawScreenLine(device, point(k), point(k + 1), colour);
}

void drawLightMarkers(RenderDevice& device, bool withRing) {
    setRenderMode(device, cullNone);
    setRenderMode(device, blendAdditive);
    setRenderMode(device, depthReadOnly);
    for (int light = 0; light < theScene.lightCount(); ++light) {
        const auto halo =
            drawHalo(device, theScene.lights[light].position, device.focalLength * 0.5f, 0.4f);
        setRenderMode(device, stageUntextured);
        if (halo && withRing && editor.lightEditMode && light == editor.currentLightIndex)
            drawCircle(device, halo->middle, halo->radius, {1, 1, 0});
    }
    setRenderMode(device, blendOff);
    setRenderMode(device, depthOn);
    setRenderMode(device, cullCounterClockwise);
}

std::string describe(const Object& object) {
    constexpr const char* kinds[]{"EMPTY", "PLAIN", "EXTERIOR"};
    std::string text = "(n\xb0";
    text += std::to_string(editor.currentObjectIndex) + ") \"" + object.name + "\"\n";
    text += editor.addedObjectMode ? "ADDED" : "WORLD";
    text += "\nnv:" + std::to_string(object.vertices.size());
    text += " nf:" + std::to_string(object.faces.size()) + "\n";
    if (editor.addedObjectMode || object.attribute >= std::size(kinds))
        text += "status:" + std::to_string(object.attribute);
    else
        text += kinds[object.attribute];
    if (editor.addedObjectMode && !object.text.empty())
        text += "\n" + std::string(65, '-') + "\n" + object.text;
    return text;
}

// The middle of a room may lie outside the view.
PixelPoint fromPointerTo(const RenderDevice& device, Vec3 place) {
    const auto at = ScreenProjection(device)(place);
    if (!at) return {};
    return {std::clamp(int(at->x), 0, device.width) - editor.viewMouseX,
            std::clamp(int(at->y), 0, device.height) - editor.viewMouseY};
}

// The box beside a clicked object tells what that is, and goes as soon as it is no longer true.
void showObjectInfo(const RenderDevice& device) {
    static std::optional<std::pair<std::string, Vec3>> shown; // and the place of the object
    const bool isAsked = std::exchange(editor.objectInfoRequest, false);
    if (!isAsked && !shown) return;
    std::optional<std::pair<std::string, Vec3>> now;
    if (const SceneObject* object = currentObject())
        now.emplace(describe(*object), object->position);
    if (now && isAsked) {
        showTooltip(now->first, fromPointerTo(device, now->second));
    } else if (now != shown) {
        showTooltip("");
        now.reset();
    }
    shown = now;
}

} // namespace

void drawEditorView(Scene& scene, bool mainPass) {
    RenderDevice& device = *scene.renderDevice;
    setAmbientLight(device, {0.1f, 0.1f, 0.3f});
    setRenderMode(device, lightingOff);
    setRenderMode(device, partsAll);
    drawFogBackdrop(device);
    drawSkyDome(device, mainPass);
    const bool playing = editor.animationPlayState,
               withMarks = mainPass && areSelectionMarksShown();
    std::optional<SceneImage> lit;
    if (scene.lightingShown)
        lit.emplace(drawLitObjects(scene, mainPass));
    else
        drawObjects(scene, withMarks);
    for (int i = 0; !lit && i < int(scene.vegetals.size()); ++i) drawVegetal(scene, i);
    if (!lit) drawPanes(scene);
    if (withMarks) drawCurrentItem(scene);
    if (mainPass && !playing) drawAnimationKeyPaths(scene);
    if (mainPass && !playing && !lit) drawBones(scene);
    if (mainPass && !lit) drawViewEditTool(device);
    if (!playing || editor.scriptRenderParams.lights) drawLightMarkers(device, mainPass);
    if (!mainPass) return;

    drawFogLayers(device);
    drawMetaballPreview(device);
    if (playback.exporting) return;
    const int nextLine = drawPlayTexts();
    if (lit && !editor.shadowsEnabled)
        drawBitmapText(trueTypeFont, 10, nextLine, "(no dynamic shadows)", 0.35f, {});
    showObjectInfo(device);
}

} // namespace korvane
