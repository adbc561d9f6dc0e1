#include "editing/scene_scaling.h"

#include <algorithm>
#include <vector>

#include "core/light.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/pivot.h"
#include "editing/edit_meshes.h"
#include "editing/edit_objects.h"
#include "editing/joins.h"
#include "editing/object_bones.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "lighting/lighting_run.h"
#include "modelling/texture_mapping.h"
#include "platform/parallel.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

Refusal factorRefused() { return refused("A scale factor must be above 0."); }

void scale(Vec3& v, Vec3 factors) { v = {v.x * factors.x, v.y * factors.y, v.z * factors.z}; }
Vec3 inverseOf(Vec3 factors) { return {1 / factors.x, 1 / factors.y, 1 / factors.z}; }
float meanOf(Vec3 factors) { return (factors.x + factors.y + factors.z) / 3; }

void scalePlacements(SceneObject& object, Vec3 factors) {
    scale(object.position, factors);
    scale(object.animationKeys.startPosition, factors);
    for (PlacementKey& key : object.animationKeys.keys) scale(key.position, factors);
    for (auto& stored : object.storedPositions)
        if (stored) scale(stored->position, factors);
    if (object.skeleton) scale(object.skeleton->position, factors);
}

// Keys, stored positions and bones count on the object's own axes and origin.
bool mustKeepItsFrame(const SceneObject& object) {
    return !object.animationKeys.keys.empty() || object.hasBones() || object.hasStoredPositions();
}

// The factors go by the axes of the world, so the mesh is turned into them first.
void scaleShape(SceneObject& object, Vec3 factors) {
    const Matrix4 rotation = composePlacement(object).normals;
    Placement change{rotation, rotation};
    scaleMatrix4(change.positions, factors);
    scaleMatrix4(change.normals, inverseOf(factors));

    if (mustKeepItsFrame(object)) {
        const Matrix4 back = setMatrix4Transposed(rotation);
        change = {change.positions * back, change.normals * back};
        transformMeshAndBones(object, change);
    } else {
        applyMatrixToObject(object, change);
        object.rotation = {};
        movePivotTo(object, computeVertexCentroid(object));
    }
    normalizeNormals(object);
}

void scaleObjects(const ObjectList& list, Vec3 factors, bool (*onlyMoves)(const Object&)) {
    for (const auto& object : list) changeObject(*object);
    parallelFor(list.size(), [&](size_t i) {
        scalePlacements(*list[i], factors);
        if (!onlyMoves(*list[i])) scaleShape(*list[i], factors);
    });
}

bool never(const Object&) { return false; }
bool always(const Object&) { return true; }

void scaleCameraKeys(Vec3 factors) {
    const auto scaleKey = [&](CameraKey& key) {
        for (Vec3* vector : {&key.eye, &key.target, &key.offset}) scale(*vector, factors);
        key.distance *= meanOf(factors);
    };
    SceneAnimation& animation = changeCameraKeys();
    scaleKey(animation.cameraStart);
    std::ranges::for_each(animation.cameraKeys, scaleKey);
}

void scaleVegetals(Vec3 factors, bool onlyMove) {
    for (int i = 0; i < int(theScene.vegetals.size()); ++i) {
        Vegetal& vegetal = changeVegetal(i);
        scale(vegetal.position, factors);
        if (onlyMove) continue;
        vegetal.params.size *= meanOf(factors);
        vegetal.params.leafSize *= meanOf(factors);
    }
    if (!onlyMove) growVegetals(theScene.vegetals);
}

void scaleLights(Vec3 factors) {
    for (int i = 0; i < theScene.lightCount(); ++i) scale(changeLight(i).position, factors);
}

bool hasRoomToGrow(const ObjectList& list, float factor) {
    return std::ranges::all_of(list, [&](const auto& object) {
        const float reach = lengthVec3(object->position) + computeBoundingRadius(*object);
        return reach * factor < largestCoordinate;
    });
}

// What was lit has the old size. After an Undo it fits again, unless the scene was lit meanwhile.
void putLightingAside() {
    noteForUndo([computed = theScene.lightingComputed, shown = theScene.lightingShown,
                 runs = lightingRunCount()] {
        if (runs != lightingRunCount()) return;
        theScene.lightingComputed = computed;
        theScene.lightingShown = shown;
    });
    theScene.lightingComputed = theScene.lightingShown = false;
}

} // namespace

Result<void> scaleScene(const SceneScaling& scaling) {
    const Vec3 factors = scaling.factors;
    if (!(std::min({factors.x, factors.y, factors.z}) > 0)) return factorRefused();
    const float largest = std::max({factors.x, factors.y, factors.z});
    if (!hasRoomToGrow(theScene.worldObjects, largest) ||
        !hasRoomToGrow(theScene.addedObjects, largest))
        return refused("Scaling would make the scene too large.");
    if (theScene.animation.keyCount > 0) scaleCameraKeys(factors);
    const JoinsAmong joins(allObjectsOf(theScene.worldObjects));
    scaleObjects(theScene.worldObjects, factors, never);
    Matrix4 change;
    scaleMatrix4(change, factors);
    joins.renew(change);
    scaleObjects(theScene.addedObjects, factors, scaling.preserveAddedSize ? always : isTagObject);
    scaleVegetals(factors, scaling.preserveVegetalSize);
    scaleLights(factors);
    putLightingAside();
    return {};
}

Result<void> scaleSceneMapping(float factor) {
    if (!(factor > 0)) return factorRefused();
    for (const auto& object : theScene.worldObjects)
        if (object->selected || !editor.multipleSelectionMode)
            scaleVertexUVs(changeMesh(*object), factor, factor);
    return {};
}

} // namespace korvane
