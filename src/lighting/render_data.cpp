#include "lighting/render_data.h"

#include <bit>

#include "core/box.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "core/tessellation.h"
#include "core/weld.h"
#include "lighting/cells.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"
#include "render/object_containers.h"
#include "render/render_log.h"
#include "render/shadow_volume.h"

namespace korvane {
namespace {

constexpr uint32_t texturedFormat = withUv | uvFromVertices;
constexpr uint32_t shadedFormat = texturedFormat | withNormal;
constexpr uint32_t litFormat = shadedFormat | withHandedness;

constexpr uint32_t maxShadowFaces = 16384;

uint32_t partFormat(const Scene& scene) {
    uint32_t flags = texturedFormat | withColour | withLightmap;
    if (scene.bumpMapping) flags |= withSecondLightmap;
    if (scene.displacementMapping) flags |= withNormal | withHandedness;
    return flags;
}

// White and in one layer.
Object plainly(Object copy) {
    for (Vertex& vertex : copy.vertices) vertex.colour = {1, 1, 1, 1};
    for (Face& face : copy.faces) face.tag = 0;
    return copy;
}

Object opaque(Object copy) {
    for (Face& face : copy.faces) face.selectMark = 0;
    return copy;
}

std::unique_ptr<VertexBufferContainer> buildReflectionClippedObject(const Scene& scene,
                                                                    const Object& part) {
    if (!part.reflectionFlag || part.attribute != kindInterior) return nullptr;
    Object clipped = duplicateObject(part);
    std::erase_if(clipped.faces, [&](const Face& face) { return !isFaceMirrored(part, face); });
    return buildObjectRenderBuffers(*scene.renderDevice, clipped, partFormat(scene));
}

std::unique_ptr<VertexBufferContainer> buildFacesInMovingShadow(const Scene& scene,
                                                                const SceneObject& object) {
    const auto& restEntries = scene.renderDevice->lightmapAtlas.restEntries;
    const uint32_t layer = 1 << slotOfMovingShadows(object);
    const auto hasRest = [&](const Face& face) {
        return face.tag == layer && restEntries.contains(face.lightmapCell);
    };
    if (std::ranges::none_of(object.part->faces, hasRest)) return nullptr;
    Object shaded = duplicateObject(*object.part);
    std::erase_if(shaded.faces, [&](const Face& face) { return !hasRest(face); });
    for (Face& face : shaded.faces) face.lightmap = restEntries.at(face.lightmapCell);
    return buildObjectRenderBuffers(*scene.renderDevice, shaded, partFormat(scene));
}

void measureAddedObject(const Scene& scene, Object& object) {
    object.cellIndex = findAddedObjectCell(scene, object.position);
    parseObjectPropertyString(object);
    object.boundingRadius = computeBoundingRadius(object);
    computeObjectWorldGeometry(object);
    measureWorldBox(object);
}

// The user's numbers stay: their pictures may still come.
void replaceUnknownTextures(const Scene& scene, Object& object) {
    for (Face& face : object.faces)
        if (face.texture < 0 || face.texture >= sceneTextureCount ||
            !scene.textureSlots[face.texture].used)
            face.texture = 0;
}

Object withDrawnTextures(const Scene& scene, const Object& object) {
    Object drawn = plainly(duplicateObject(object));
    replaceUnknownTextures(scene, drawn);
    const bool isTag = isTagObject(object);
    if (isTag || object.envMapping) drawn = opaque(std::move(drawn));
    for (Face& face : drawn.faces) {
        if (isTag)
            face.texture = face.texture2 = textureSlots::white;
        else if (object.attribute == kindGlass)
            face.texture2 = phongTextureIndex;
        else if (!object.envMapping)
            face.texture2 = int16_t(face.texture + textureSlots::bumpMaps);
    }
    return drawn;
}

float shadowEdgeLength(const Scene& scene, const Object& object) {
    if (object.attribute == kindGlass) return 1;
    if (object.attribute != kindFixed) return 2;
    const Object* cell = findObject(scene.worldObjects, findCellAtPoint(scene, object.position));
    return cell && cell->attribute == kindInterior ? 0.6f : 2;
}

std::unique_ptr<VertexBufferContainer> buildShadow(const Scene& scene, const Object& object) {
    // A morphing object keeps its vertices, so that the volume can follow them.
    const bool isStill = object.morphFrames.empty();
    const bool isShell = isStill && object.attribute == kindGlass;
    Object mesh =
        isShell ? weldObjectByDistance(object, precision.distanceEpsilon) : duplicateObject(object);
    const float edgeLength = shadowEdgeLength(scene, object);
    for (const uint32_t limit : {maxShadowFaces, isShell ? maxShadowFaces : maxShadowFaces / 2}) {
        if (!isStill || mesh.faceCount() >= limit) break;
        if (auto finer = tesselateObjectByRadius(mesh, edgeLength)) mesh = *std::move(finer);
    }
    if (mesh.faceCount() >= maxShadowFaces) return nullptr;
    auto container = std::make_unique<VertexBufferContainer>();
    buildShadowVolumeContainer(*container, mesh, withNormal | withUv | shadowVolume);
    return container;
}

// All that needs no 3D device.
void buildAddedBuffers(const Scene& scene, SceneObject& object) {
    measureAddedObject(scene, object);
    RenderDevice& device = *scene.renderDevice;
    const Object drawn = withDrawnTextures(scene, object);
    LitBuffers buffers;
    if (object.attribute == kindGlass) {
        buffers.main = std::make_unique<VertexBufferContainer>();
        buildContainerFromObject(*buffers.main, shadedFormat, drawn);
    } else {
        const uint32_t format =
            object.envMapping ? shadedFormat | environmentMapped : litFormat | withSecondTexture;
        const uint32_t kept = object.morphFrames.empty() ? 0u : keepSourceMap;
        buffers.main = buildObjectRenderBuffers(device, drawn, format | kept);
        writeRenderLog("create added vb for single layer method");
        buffers.lightDirection = buildObjectRenderBuffers(device, drawn, litFormat | kept);
    }
    buffers.shadow = buildShadow(scene, object);
    object.litBuffers = std::move(buffers);
}

void lendEffect(Scene& scene, SceneObject& object) {
    const bool isGlass = object.attribute == kindGlass;
    if (!scene.renderDevice->d3dDevice || (!isGlass && object.envMapping)) return;
    VertexBufferContainer& main = *object.litBuffers.main;
    const BuiltinEffectScript script = isGlass ? EFFECT_SCRIPT_REF : EFFECT_SCRIPT_BUMP;
    if (!scene.sharedEffects[script].effect)
        writeRenderLog(isGlass ? "EFFECT_SCRIPT_REF" : "EFFECT_SCRIPT_BUMP");
    borrowSharedEffect(main, findSharedEffect(scene.sharedEffects, *scene.renderDevice, script));
    if (isGlass) return;
    main.textureParamNames[textureRole] = "Tex";
    main.textureParamNames[bumpRole] = "Bump";
}

void releaseBuffers(Scene& scene, SceneObject& object) {
    scene.renderDevice->currentContainer = nullptr;
    object.litBuffers = {};
}

} // namespace

void buildWorldObjectRenderData(const Scene& scene, SceneObject& object) {
    RenderDevice& device = *scene.renderDevice;
    LitBuffers& buffers = object.litBuffers;
    buffers.render = buildObjectRenderBuffers(device, *object.part, partFormat(scene));
    buffers.reflection = buildReflectionClippedObject(scene, *object.part);
    buffers.inMovingShadow = buildFacesInMovingShadow(scene, object);
    const bool isRoom = object.attribute == kindInterior;
    writeRenderLog("create vb for single layer method");
    Object seen = plainly(isRoom ? duplicateObject(object) : duplicateObjectFlipped(object));
    // A hill whose faces have corners of their own is still a hill under a lantern.
    constexpr float gentle = 0.8f;
    smoothGentleSeams(seen, gentle);
    buffers.lightDirection = buildObjectRenderBuffers(device, seen, litFormat);
}

unsigned slotsOnFaces(const SceneObject& object) {
    unsigned slots = 0;
    if (const auto& buffers = object.litBuffers.render)
        for (const ContainerPart& part : buffers->parts) slots |= unsigned(part.layer);
    return slots;
}

int slotOfMovingShadows(const SceneObject& object) {
    const unsigned slots = object.attribute == kindInterior ? slotsOnFaces(object) : 0;
    return slots != 0 ? std::countr_zero(slots) : 0;
}

void buildAddedObjectRenderData(Scene& scene, SceneObject& object) {
    releaseBuffers(scene, object);
    buildAddedBuffers(scene, object);
    lendEffect(scene, object);
}

void refreshAddedObjectRenderData(Scene& scene, SceneObject& object) {
    LitBuffers& buffers = object.litBuffers;
    if (!buffers.main) return;
    const bool followed = buffers.lightDirection && followObjectVertices(*buffers.main, object) &&
                          followObjectVertices(*buffers.lightDirection, object) &&
                          (!buffers.shadow || refreshContainerFromObject(*buffers.shadow, object));
    if (!followed) buildAddedObjectRenderData(scene, object);
}

void buildAllAddedObjectRenderData(Scene& scene) {
    const ObjectList& objects = scene.addedObjects;
    for (const auto& object : objects) releaseBuffers(scene, *object);
    parallelFor(objects.size(), [&](size_t i) { buildAddedBuffers(scene, *objects[i]); });
    for (const auto& object : objects) lendEffect(scene, *object);
}

void releaseAllLightingData(Scene& scene) {
    for (const ObjectList* list : {&scene.worldObjects, &scene.addedObjects}) {
        parallelFor(list->size(),
                    [&](size_t i) { (*list)[i]->part = (*list)[i]->groupedPart = nullptr; });
        for (const auto& object : *list) releaseBuffers(scene, *object);
    }
    for (Vegetal& plant : scene.vegetals) plant.shadowMap.clear(), plant.shadowMapSize = 0;
    scene.dayLightState = nullptr;
    scene.lightingComputed = false;
    flagAllObjectsChanged(scene);
}

void prepareDeformableWorldObject(Object& object) {
    object.attribute = kindDeformable;
    computeObjectWorldGeometry(object);
    const float top = boundingBox(object, &Vertex::worldPosition).low.y;
    const float pinnedAbove = top + computeBoundingRadius(object) / 10;
    const Vec3 centroid = computeVertexCentroid(object);
    object.boundingRadius = 0;
    for (Vertex& vertex : object.vertices) {
        object.boundingRadius =
            std::max(object.boundingRadius, lengthVec3(vertex.localPosition - centroid));
        vertex.selectMark = vertex.worldPosition.y < pinnedAbove;
        vertex.worldPosition = {};
    }
    const Matrix4 rotation = composePlacement(object).normals;
    applyMatrixToObject(object, {rotation, rotation});
    object.rotation = {};
    object.deformVectorsA.assign(object.vertices.size(), {});
    object.deformVectorsB.assign(object.vertices.size(), {});
}

} // namespace korvane
