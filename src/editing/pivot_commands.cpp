#include "editing/pivot_commands.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/pivot.h"
#include "editing/edit_meshes.h"
#include "editing/joins.h"
#include "editing/key_commands.h"
#include "editing/lit_meshes.h"
#include "editing/object_bones.h"
#include "editing/pair_refusal.h"
#include "editing/stored_positions.h"
#include "editor/editor_state.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

using CentreOf = Vec3 (*)(const Object&);

Object selectedVerticesOf(const Object& object) {
    Object part;
    std::ranges::copy_if(object.vertices, std::back_inserter(part.vertices), &Vertex::selectMark);
    return part;
}

// The position stays out of the vertices, which would lose digits far from the origin.
void movePivot(Object& object, CentreOf centreOf, bool bySelectedVertices) {
    const Matrix4 rotation = composePlacement(object).normals;
    applyMatrixToObject(object, {rotation, rotation});
    object.rotation = {};

    movePivotTo(object,
                bySelectedVertices ? centreOf(selectedVerticesOf(object)) : centreOf(object));
    clearFaceTags(object);
}

bool goesByVertices() { return editor.vertexSelectionMode && !editor.multipleSelectionMode; }

Result<void> movePivots(CentreOf centreOf, bool bySelectedVertices) {
    const std::vector<SceneObject*> objects = objectsToEdit();
    const JoinsAmong joins(allObjectsOf(theScene.worldObjects));
    std::vector<PlacementKey> before;
    for (const SceneObject* object : objects)
        before.push_back({object->position, object->rotation, {}});
    Result<void> moved = changeMeshes(
        objects, [=](Object& object) { movePivot(object, centreOf, bySelectedVertices); });
    for (size_t i = 0; i < objects.size(); ++i) {
        SceneObject& object = *objects[i];
        Object old;
        old.position = before[i].position;
        old.rotation = before[i].rotation;
        const Matrix4 change = matrixBetween(old, object);
        if (object.hasBones()) transformObjectBones(changeObject(object), change);
        letKeysFollowPivot(object, old.position, old.rotation);
        letStoredPositionsFollowPivot(object, old.position, composePlacement(old).normals);
        letLightingFollowPivot(object, change);
    }
    joins.renew();
    return moved;
}

} // namespace

Result<void> centerPivot() {
    const SceneObject* current = currentObject();
    if (goesByVertices() && current && std::ranges::none_of(current->vertices, &Vertex::selectMark))
        return notDone();
    return movePivots(computeVertexCentroid, goesByVertices());
}

Result<void> boundPivot() { return movePivots(computeBoundingBoxCentre, goesByVertices()); }

Result<void> applyTransformation() {
    for (const SceneObject* object : objectsToEdit())
        if (isMovedByKeys(*object))
            return refused("The rotation of an object that is moved by keys can not be applied.");
    return movePivots(computeVertexCentroid, false);
}

Result<void> closeToSecondObject() {
    const auto pair = worldPairToEdit();
    if (!pair) return needsObjectPair();
    if (pair->second.vertices.empty()) return notDone();
    computeObjectWorldGeometry(pair->current);
    computeObjectWorldGeometry(pair->second);

    const std::vector<Vertex>& own = pair->current.vertices;
    const auto selected = std::ranges::find_if(own.rbegin(), own.rend(), &Vertex::selectMark);
    if (selected == own.rend()) return notDone();
    const auto wayTo = [&](const Vertex& other) {
        return other.worldPosition - selected->worldPosition;
    };
    const auto nearest = std::ranges::min_element(
        pair->second.vertices, {}, [&](const Vertex& other) { return lengthVec3(wayTo(other)); });
    changePlacement(pair->current).position += wayTo(*nearest);
    return {};
}

MacroWords pivotWords() {
    return {{"CENTER", withoutArguments(centerPivot)},
            {"BOUNDING CENTER", withoutArguments(boundPivot)},
            {"APPLY", withoutArguments(applyTransformation)}};
}

} // namespace korvane
