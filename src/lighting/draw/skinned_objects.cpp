#include "lighting/draw/skinned_objects.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "animation/skin.h"
#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "core/weld_map.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/stencil_shadows.h"
#include "lighting/light_slots.h"
#include "render/container_effects.h"
#include "render/frame.h"
#include "render/from_eye.h"
#include "render/object_containers.h"
#include "render/render_modes.h"
#include "render/shadow_volume.h"
#include "render/transforms.h"
#include "scene/bump_maps.h"

namespace korvane {
namespace {

constexpr size_t bonesOfEffects = 21;

// The effects have no room for more, so such a mesh is posed here and written into its buffers.
bool isPosedHere(const BonePalette& palette) { return palette.size() > bonesOfEffects; }

// What the effects expect: seen from the back, and with bones and weights that they can follow.
Object meshForEffects(const SceneObject& object, const BonePalette& palette) {
    Object mesh;
    mesh.vertices = object.vertices;
    mesh.faces = object.faces;
    if (object.attribute == kindInterior) flipObjectFaces(mesh, true);
    setAllFaceTags(mesh, 0);
    if (isPosedHere(palette)) poseVertices(mesh, palette, mesh);
    for (Vertex& vertex : mesh.vertices) {
        const VertexSkin skin =
            isPosedHere(palette) ? VertexSkin{} : skinOf(vertex, palette.size());
        vertex.boneIndices = {boneByte(skin.bones[0]), boneByte(skin.bones[1]), 0, 0};
        vertex.boneWeights = {skin.weights[0], skin.weights[1], 0, 0};
    }
    return mesh;
}

void prepareEffect(Scene& scene, VertexBufferContainer& container, BuiltinEffectScript script,
                   const BonePalette& palette, const Matrix4& placement) {
    borrowSharedEffect(container,
                       findSharedEffect(scene.sharedEffects, *scene.renderDevice, script));
    if (isPosedHere(palette))
        return setContainerEffectMatrixIndexed(container, "PALETTE", 0, placement);
    for (size_t id = 0; id < palette.size(); ++id)
        setContainerEffectMatrixIndexed(container, "PALETTE", int(id), palette[id] * placement);
}

VertexBufferContainer& skinnedMesh(RenderDevice& device, SceneObject& object,
                                   const BonePalette& palette) {
    auto& buffer = object.skinnedBuffers.mesh;
    if (buffer && !isPosedHere(palette)) return *buffer;
    const Object mesh = meshForEffects(object, palette);
    if (!buffer || !followObjectVertices(*buffer, mesh)) {
        buffer = buildObjectRenderBuffers(
            device, mesh, skinned | withNormal | withUv | uvFromVertices | keepSourceMap);
        buffer->textureParamNames[textureRole] = "tex";
    }
    return *buffer;
}

// The faces of a seam name the same vertices, which keep their numbers. The seams are those of the
// mesh at rest: what only touches in one pose parts again in the next.
void closeSeams(Object& mesh, const Object& atRest) {
    const WeldMap weld = findWeld(positionsOf(atRest), precision.weldEpsilon, WeldRule::firstKept);
    for (Face& face : mesh.faces)
        for (auto& index : face.indices) index = weld[index];
}

VertexBufferContainer& skinnedVolume(SceneObject& object, const BonePalette& palette) {
    auto& volume = object.skinnedBuffers.shadow;
    if (volume && !isPosedHere(palette)) return *volume;
    Object mesh = meshForEffects(object, palette);
    computeObjectNormals(mesh);
    if (!volume || !refreshContainerFromObject(*volume, mesh)) {
        closeSeams(mesh, object);
        volume = std::make_unique<VertexBufferContainer>();
        buildShadowVolumeContainer(*volume, mesh, skinned | withNormal | withUv);
    }
    return *volume;
}

// Throws what lies before the near plane onto it, along the rays of the light: the volume is closed
// there and not cut open. `light` is a place of `FromEye`.
Matrix4 ontoNearPlane(const RenderDevice& device, float near, Vec3 light) {
    const Vec3 forward = normalizeVec3(transformDirectionMatrix4({0, 0, 1}, cameraMatrix(device)));
    const float depth = dotVec3(FromEye(*device.d3dDevice).eye, forward) + near;
    const float side = dotVec3(light, forward) >= depth ? 1 : -1;
    return planarShadowMatrix4({light.x, light.y, light.z, 1},
                               side * Vec4{forward.x, forward.y, forward.z, -depth});
}

void drawSkinnedShadowVolume(const SceneImage& image, SceneObject& object, const Matrix4& placement,
                             const BonePalette& palette, Vec3 light) {
    const float near = image.device.nearPlane + 0.1f;
    VertexBufferContainer& volume = skinnedVolume(object, palette);
    const FromEye fromEye(*image.device.d3dDevice);
    prepareEffect(image.scene, volume, EFFECT_SCRIPT_SKINNED_SHADOW, palette,
                  fromEye.placement(placement));
    setContainerEffectMatrix(volume, "VIEWPROJ", fromEye.viewProjection);
    setContainerEffectMatrix(volume, "PROJNEARPLANE",
                             ontoNearPlane(image.device, near, fromEye.place(light)));
    setContainerEffectVector3(volume, "VAR", {longestShadow, 0, near});
    setContainerEffectVector3(volume, "Light", fromEye.place(light));
    drawContainer(image.device, &volume);
    setBaseState(image);
}

// The effect takes only one light.
Vec3 ambientLightAt(const SceneImage& image, Vec3 position, int cell) {
    const Vec3 ambient = rgbOf(image.scene.ambientColor);
    if (cell == noCell || isExterior(*image.cells[cell].object)) return ambient;
    return ambient +
           lightFromWalls(image, position,
                          std::span(image.cells[cell].object->lightIndices).first(lightSlotCount));
}

int chooseLight(const SceneImage& image, const Object& figure, const Matrix4& placement, int cell) {
    if (cell == noCell || isExterior(*image.cells[cell].object)) return dayLight;
    const int light = lampsOf(*image.cells[cell].object)[0];
    if (light >= 0 && light < image.device.lightCount) return light;
    return standsInSun(image, cell, figure, placement) ? dayLight : noLight;
}

bool hasRelief(const Scene& scene, const Object& object) {
    std::array<bool, sceneTextureCount> isKnown{};
    return std::ranges::any_of(object.faces, [&](const Face& face) {
        const auto slot = size_t(face.texture);
        if (slot >= isKnown.size() || std::exchange(isKnown[slot], true)) return false;
        const TextureSlot& heights = scene.bumpMapSlots[slot];
        return heights.used && !heights.pixels.empty() && !isFlatBumpMap(heights);
    });
}

// The effects of figures know no bump maps. With one, a figure is posed here and drawn as added
// objects are.
void drawFigureWithRelief(const SceneImage& image, SceneObject& object, const Matrix4& placement,
                          const BonePalette& palette, int light, int room) {
    constexpr float sunDistance = 10;
    Object mesh;
    mesh.vertices = object.vertices;
    mesh.faces = object.faces;
    if (object.attribute != kindInterior) flipObjectFaces(mesh, true); // these show their fronts
    setAllFaceTags(mesh, 0);
    for (Face& face : mesh.faces) {
        face.texture2 = int16_t(face.texture + textureSlots::bumpMaps);
        face.selectMark = 0; // the other effects of figures know no blending either
    }
    poseVertices(mesh, palette, mesh);
    auto& main = object.litBuffers.main;
    main = buildObjectRenderBuffers(image.device, mesh,
                                    withNormal | withUv | uvFromVertices | withSecondTexture);
    borrowSharedEffect(
        *main, findSharedEffect(image.scene.sharedEffects, image.device, EFFECT_SCRIPT_BUMP));
    main->textureParamNames[textureRole] = "Tex";
    main->textureParamNames[bumpRole] = "Bump";

    const Vec3 position = transformPointMatrix4({}, placement);
    if (light == dayLight) light = placeSunLight(image.scene, position, sunDistance);
    drawInLights(image,
                 {.object = &object,
                  .placement = placement,
                  .position = position,
                  .radius = object.boundingRadius},
                 {light, noLight}, ambientLightAt(image, position, room));
}

void drawSmoothFigure(const SceneImage& image, SceneObject& object, const Matrix4& placement,
                      const BonePalette& palette, const RenderLight& light, int room) {
    VertexBufferContainer& mesh = skinnedMesh(image.device, object, palette);
    const Matrix4& base = image.device.baseMatrix;
    const FromEye fromEye(*image.device.d3dDevice);
    prepareEffect(image.scene, mesh, EFFECT_SCRIPT_SKINNED_LIT, palette,
                  fromEye.placement(placement * base));
    setContainerEffectMatrix(mesh, "VIEWPROJ", fromEye.viewProjection);
    setContainerEffectVector3(mesh, "Ambient",
                              ambientLightAt(image, transformPointMatrix4({}, placement), room));
    setContainerEffectVector3(mesh, "Light",
                              fromEye.place(transformPointMatrix4(light.position, base)));
    setContainerEffectVector3(mesh, "Color", light.colour);
    // Negative, because the normals point inwards.
    setContainerEffectScalar(mesh, "Attenuation", -strengthOf(light.attenuation));
    setCulling(image.device, !image.drawingReflection);
    drawContainer(image.device, &mesh);
}

// Wherever the bones have taken it, no vertex lies farther from the place of the figure: each keeps
// its distance from its joint.
float reachOfFigure(const SceneObject& object, const BonePalette& palette) {
    float atRest = 0, posed = 0;
    for (int id = 0; id < int(palette.size()); ++id) {
        atRest = std::max(atRest, lengthVec3(object.skeleton->bones[id].position));
        posed = std::max(posed, lengthVec3(posedJoint(*object.skeleton, palette, id)));
    }
    return posed + atRest + computeBoundingRadius(object);
}

bool canBeDrawn(const SceneObject& object) {
    return isDrawnSkinned(object) && !object.faces.empty();
}

} // namespace

void drawSkinnedObject(Scene& scene, SceneObject& object, const Matrix4& placement,
                       const BonePalette& palette) {
    if (!canBeDrawn(object)) return;
    RenderDevice& device = *scene.renderDevice;
    VertexBufferContainer& mesh = skinnedMesh(device, object, palette);
    setWorldMatrix(device, {});
    prepareEffect(scene, mesh, EFFECT_SCRIPT_SKINNED_PREVIEW, palette, placement);
    setContainerEffectWorldViewProj(mesh, "VIEWPROJ");
    drawContainer(device, &mesh);
}

void drawSkinnedObject(const SceneImage& image, SceneObject& object, const Matrix4& placement,
                       const BonePalette& palette, bool withShadow) {
    if (!canBeDrawn(object)) return;
    Scene& scene = image.scene;
    const Vec3 position = transformPointMatrix4({}, placement);
    const int room = std::max(findCameraCell(scene, position), noCell);
    const int number = chooseLight(image, object, placement, room);
    // The lit effect knows only lamps, and has no upper limit for their strength. The one for the
    // sun is so far away that its light arrives parallel and with just its own colour.
    constexpr float far = 1000;
    const int lamp = number == dayLight ? placeSunLight(scene, position, far, 1 / far) : number;
    const RenderLight light =
        lamp == noLight // in a dark room
            ? RenderLight{.position = position - Vec3{0, far, 0}, .colour = {}}
            : image.device.renderLights[lamp]; // relief moves the sun

    if (hasRelief(scene, object))
        drawFigureWithRelief(image, object, placement, palette, number, room);
    else
        drawSmoothFigure(image, object, placement, palette, light, room);
    setBaseState(image);
    if (withShadow && number != noLight)
        drawShadowOnCells(
            image, number, {position, reachOfFigure(object, palette), light.position},
            [&] { drawSkinnedShadowVolume(image, object, placement, palette, light.position); });
}

void placeSkinnedObjects(SceneImage& image, bool withShadows) {
    for (size_t i = 0; i < image.cells.size(); ++i) {
        SceneObject& object = *image.scene.worldObjects[i];
        if (image.cells[i].isHidden || !canBeDrawn(object)) continue;
        image.figures.push_back({transformPointMatrix4({}, image.cells[i].placement),
                                 [&object, placement = image.cells[i].placement,
                                  palette = composeBoneMatrices(*object.skeleton),
                                  withShadows](const SceneImage& shown) {
                                     drawSkinnedObject(shown, object, placement, palette,
                                                       withShadows);
                                 }});
    }
}

} // namespace korvane
