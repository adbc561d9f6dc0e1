#include "view/draw_morphed.h"

#include <algorithm>

#include "animation/morph.h"
#include "core/flip.h"
#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editor/playback.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/stencil_shadows.h"
#include "lighting/lightmaps.h"
#include "lighting/render_data.h"
#include "render/object_containers.h"
#include "render/shadow_volume.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr uint32_t morphedFormat = withUv | uvFromVertices | keepSourceMap;
// So far away that its light arrives parallel, and with just its own colour.
constexpr float sunDistance = 1000, sunAttenuation = 1 / sunDistance;

// Seen from the front, whatever the kind of the object.
SceneObject& workingCopy(const SceneObject& object) {
    std::unique_ptr<SceneObject>& copy = playback.morphCopies[&object];
    if (copy) return *copy;
    constexpr Vec3 light{1, 0.3f, 0.5f};
    copy = std::make_unique<SceneObject>(duplicateObject(object));
    for (size_t i = 0; i < object.vertices.size(); ++i) {
        const float grey = std::clamp(dotVec3(light, object.vertices[i].worldNormal), 0.3f, 0.8f);
        copy->vertices[i].colour = {grey, grey, grey, 1};
    }
    if (object.attribute != kindInterior) flipObjectFaces(*copy, true);
    copy->attribute = kindInterior;
    copy->boundingRadius = computeBoundingRadius(object);
    setAllFaceTags(*copy, 0);
    return *copy;
}

void blendInto(VertexBufferContainer& container, Object& copy, MorphPose pose) {
    blendMorphFrames(copy, pose.key1, pose.key2, pose.t, copy);
    followObjectVertices(container, copy);
}

void buildLitBuffers(const SceneImage& image, SceneObject& copy) {
    for (Face& face : copy.faces) face.texture2 = int16_t(face.texture + textureSlots::bumpMaps);
    auto& main = copy.litBuffers.main;
    main = buildObjectRenderBuffers(image.device, copy,
                                    morphedFormat | withNormal | withSecondTexture);
    borrowSharedEffect(
        *main, findSharedEffect(image.scene.sharedEffects, image.device, EFFECT_SCRIPT_BUMP));
    main->textureParamNames[textureRole] = "Tex";
    main->textureParamNames[bumpRole] = "Bump";

    auto& shadow = copy.litBuffers.shadow;
    shadow = std::make_unique<VertexBufferContainer>();
    buildShadowVolumeContainer(*shadow, copy, withNormal | withUv | shadowVolume);
}

LightPair lightsOf(const SceneImage& image, const PlacedObject& placed) {
    LightPair lights{dayLight, noLight};
    if (placed.cell != noCell) {
        const SceneObject& cell = *image.cells[placed.cell].object;
        if (isExterior(cell)) {
            std::copy_n(cell.lightIndices.begin(), lights.size(), lights.begin());
        } else {
            lights = lampsOf(cell);
            // The first throws the shadow, which has to be that of the room.
            const bool isSunFirst = cell.lightIndices[slotOfMovingShadows(cell)] == dayLight;
            // By night the lamps stay. What moves must not flicker, so its place does not matter.
            const auto outshines = [&](int lamp) {
                constexpr float usualDistance = 5;
                if (lamp >= image.device.lightCount) return true;
                const Vec3 place = image.scene.lights[lamp].position + Vec3{0, usualDistance, 0};
                const Vec3 colour = incidenceOf(image.scene, lamp, toPoint3(place)).colour;
                return brightnessOf(rgbOf(image.scene.dayLightColor)) > brightnessOf(colour);
            };
            if ((lights[1] == noLight || (isSunFirst && outshines(lights[1]))) &&
                standsInSun(image, placed.cell, *placed.object, placed.placement))
                lights = isSunFirst || lights[0] == noLight ? LightPair{dayLight, lights[0]}
                                                            : LightPair{lights[0], dayLight};
        }
    }
    for (int& light : lights)
        if (light >= image.device.lightCount) light = noLight;
    return lights;
}

bool canMorph(const Object& object) { return !object.morphFrames.empty() && !object.faces.empty(); }

} // namespace

void drawMorphedObject(RenderDevice& device, const SceneObject& object, const Matrix4& placement,
                       MorphPose pose) {
    if (!canMorph(object)) return;
    SceneObject& copy = workingCopy(object);
    if (!copy.viewBuffer)
        copy.viewBuffer = buildObjectRenderBuffers(device, copy, morphedFormat | withColour);
    blendInto(*copy.viewBuffer, copy, pose);
    setCulling(device, false);
    setWorldMatrix(device, placement);
    drawContainer(device, copy.viewBuffer.get());
}

void drawMorphedObject(const SceneImage& image, const SceneObject& object, const Matrix4& placement,
                       MorphPose pose, bool withShadow) {
    if (!canMorph(object)) return;
    SceneObject& copy = workingCopy(object);
    if (!copy.litBuffers.main) buildLitBuffers(image, copy);
    blendInto(*copy.litBuffers.main, copy, pose);

    const Vec3 position = transformPointMatrix4({}, placement);
    const PlacedObject placed{.object = &copy,
                              .placement = placement,
                              .position = position,
                              .radius = copy.boundingRadius,
                              .cell = std::max(findCameraCell(image.scene, position), noCell)};
    LightPair lights = lightsOf(image, placed);
    const int first = lights[0];
    for (int& light : lights)
        if (light == dayLight)
            light = placeSunLight(image.scene, position, sunDistance, sunAttenuation);
    // Before the object, whose clear parts would lie under it.
    VertexBufferContainer& volume = *copy.litBuffers.shadow;
    if (withShadow && lights[0] >= 0 && refreshContainerFromObject(volume, copy))
        drawShadowOnCells(
            image, first,
            {position, computeBoundingRadius(copy), image.device.renderLights[lights[0]].position},
            [&] { drawShadowVolume(image.device, volume, placement, lights[0]); });
    drawInLights(image, placed, lights, softLightOn(image, placed));
}

} // namespace korvane
