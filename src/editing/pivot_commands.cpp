#include "editing/pivot_commands.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "editing/edit_meshes.h"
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

    const Vec3 centre =
        bySelectedVertices ? centreOf(selectedVerticesOf(object)) : centreOf(object);
    Placement shift;
    translateMatrix4(shift.positions, -centre);
    applyMatrixToObject(object, shift);
    object.position += centre;
    clearFaceTags(object);
}

bool goesByVertices() { return editor.vertexSelectionMode && !editor.multipleSelectionMode; }

Result<void> movePivots(CentreOf centreOf, bool bySelectedVertices) {
    return changeMeshes(objectsToEdit(),
                        [=](Object& object) { movePivot(object, centreOf, bySelectedVertices); });
}

} // namespace

Result<void> centerPivot() {
    const SceneObject* current = currentObject();
    if (goesByVertices() && current && std::ranges::none_of(current->vertices, &Vertex::selectMark))
        return notDone();
    return movePivots(computeVertexCentroid, goesByVertices());
}

Result<void> boundPivot() { return movePivots(computeBoundingBoxCentre, goesByVertices()); }

Result<void> applyTransformation() { return movePivots(computeVertexCentroid, false); }

Result<void> closeToSecondObject() {
    const auto pair = worldPairToEdit();
    if (!pair || pair->second.vertices.empty()) return notDone();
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
