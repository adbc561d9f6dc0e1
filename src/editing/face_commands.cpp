#include "editing/face_commands.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/partial_copies.h"
#include "core/selection.h"
#include "core/tessellation.h"
#include "editing/delete_commands.h"
#include "editing/edit_meshes.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "modelling/face_editing.h"
#include "modelling/lost_walls.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

bool areAllFacesSelected(const Object& object) {
    return std::ranges::all_of(object.faces, isSelected);
}

// The tagged faces, or the others.
Object facesOf(Object& object, bool tagged) {
    for (Face& face : object.faces) face.tag = isSelected(face);
    Object part = duplicateTaggedFaces(object, tagged);
    clearFaceTags(part);
    setAllFaceTags(object, 0);
    return part;
}

// Without the selected faces. An object that loses walls is still whole to what it will be joined
// with.
Object restOf(SceneObject& object) {
    constexpr size_t mostFaces = 2000; // a figure has more, and joins nothing
    Object deleted = facesOf(object, true);
    deleted.solid = nullptr;
    Object rest = facesOf(object, false);
    if (!object.solid && object.faces.size() <= mostFaces && isClosed(object))
        rest.solid = solidOf(object);
    if (rest.solid) rest.solid = withDeletedFaces(rest.solid, rest, deleted);
    return rest;
}

Result<void> replaceBySelectedVertices(int leastSelected,
                                       const std::function<Result<Object>(const Object&)>& make) {
    const SceneObject* object = currentObject();
    if (!object || std::ranges::count_if(object->vertices, &Vertex::selectMark) < leastSelected)
        return notDone();
    recordSelectedVertices();
    return reshapeMeshes(currentObjectAlone(), make);
}

// Nothing when the other object has no such vertex.
std::optional<uint32_t> borrowVertex(Object& mesh, const Object* other, uint32_t vertex) {
    if (!other || vertex >= other->vertexCount()) return std::nullopt;
    const Vec3 inWorld = transformPointMatrix4(other->vertices[vertex].localPosition,
                                               composePlacement(*other).positions);
    const Vec3 position = transformDirectionMatrix4(
        inWorld - mesh.position, setMatrix4Transposed(composePlacement(mesh).normals));
    mesh.vertices.push_back({.localPosition = position});
    for (MorphFrame& frame : mesh.morphFrames) frame.vertices.push_back({position, {}});
    return mesh.vertexCount() - 1;
}

} // namespace

Result<void> checkDetachable() {
    const SceneObject* object = currentObject();
    if (!object || editor.addedObjectMode || editor.multipleSelectionMode ||
        !isAnyFaceSelected(*object))
        return notDone();
    if (areAllFacesSelected(*object)) return nothingToDo();
    return checkRoomForObject(theScene.worldObjects);
}

Result<void> detachFaces() {
    recordTaggedFaces();
    if (auto possible = checkDetachable(); !possible) return possible;
    SceneObject& object = *currentObject();
    Object part = facesOf(object, true);
    if (auto done = replaceMesh(object, restOf(object)); !done) return done;
    part.position = newObjectPlacementPoint();

    const auto detached = appendToScene(theScene.worldObjects, std::move(part));
    if (!detached) return detached.refusal();
    if (object.solid) { // both are walls of one room, each open where the other one is
        SolidState state = *object.solid;
        state.rank.number = nextSolidNumber(); // no copy that takes the place of the room
        (*detached)->solid = std::make_shared<const Solid>(*object.solid, state, nullptr);
        (*detached)->solid = stayingOpen(**detached);
    }
    showNewObject(**detached);
    return {};
}

Result<void> extrudeFaces() {
    if (!currentObject() || !isAnyFaceSelected(*currentObject())) return notDone();
    recordTaggedFaces();
    if (auto done = replaceMeshes(currentObjectAlone(), extrudeSelectedFaces); !done) return done;
    if (!canToggle(EditMode::vertexSelection)) {
        recordVerticesFollow();
        return {};
    }
    editor.faceSelectionMode = false;
    editor.vertexSelectionMode = true;
    noteForUndo([] { // with the faces tagged as they were, it can be tried again
        if (!std::exchange(editor.vertexSelectionMode, false)) return;
        editor.faceSelectionMode = true;
    });
    return {};
}

Result<void> deleteFaces() {
    recordTaggedFaces();
    SceneObject* object = currentObject();
    if (!object || !isAnyFaceSelected(*object)) return notDone();
    if (!areAllFacesSelected(*object)) return replaceMesh(*object, restOf(*object));
    if (!editor.multipleSelectionMode && !editor.lightEditMode) return deleteSelection();
    removeFromScene(*object);
    return {};
}

Result<void> splitEdges() {
    return replaceBySelectedVertices(2, [](const Object& object) -> Result<Object> {
        Object marked = duplicateObject(object);
        for (Vertex& vertex : marked.vertices) vertex.mark = vertex.selectMark;
        Result<Object> split = splitSelectedEdges(marked);
        if (split && split->faces.size() == marked.faces.size())
            return nothingToDo("The selected vertices share no edge.");
        return split;
    });
}

Result<void> duplicateVertices() { return replaceBySelectedVertices(1, duplicateSelectedVertices); }

Result<void> mergeVerticesToSingle() {
    SceneObject* object = currentObject();
    if (!editor.vertexSelectionMode || !object ||
        std::ranges::count_if(object->vertices, &Vertex::selectMark) < 2)
        return notDone();
    if (mergeSelectedVertices(*object).faces.empty())
        return refused("No face of the object would be left.");
    recordSelectedVertices();
    moveVertices(*object, gatherSelectedVertices);
    return replaceMesh(*object, mergeSelectedVertices(*object));
}

Result<void> createFace(std::array<int, 3> picks) {
    SceneObject *object = currentObject(), *second = secondObject();
    if (!object || editor.addedObjectMode) return notDone();
    if (auto fits = checkMeshSize(object->vertices.size() + 3, object->faces.size() + 1); !fits)
        return fits;

    Object mesh = duplicateObject(*object);
    Face face;
    std::string line = "CREATEFACE";
    for (int k = 0; k < 3; ++k) {
        if (picks[k] >= int(object->vertexCount())) return notDone();
        const std::optional<uint32_t> vertex =
            picks[k] >= 0 ? uint32_t(picks[k]) : borrowVertex(mesh, second, -1 - picks[k]);
        if (!vertex) return notDone();
        // Of all other kinds the view shows the back.
        face.indices[mesh.attribute == kindInterior ? k : 2 - k] = *vertex;
        line += ' ' + std::to_string(picks[k]);
    }
    if (!mesh.faces.empty()) face.texture = mesh.faces.back().texture;
    mesh.faces.push_back(face);
    forgetOutgrownSolid(mesh);
    computeAllNormals(mesh);
    for (Vertex& vertex : mesh.vertices) vertex.selectMark = 0;
    if (second)
        for (Vertex& vertex : second->vertices) vertex.selectMark = 0;
    recordMacroText(line);
    return replaceMesh(*object, std::move(mesh));
}

MacroWords faceWords() {
    const auto createPickedFace = [](const MacroArguments& arguments) {
        const auto a = arguments.integer(0), b = arguments.integer(1), c = arguments.integer(2);
        return a && b && c ? createFace({*a, *b, *c}) : notDone();
    };
    return {
        {"DETACH", withoutArguments(detachFaces)},
        {"EXTRUSION", withoutArguments(extrudeFaces)},
        {"FACES DEL", withoutArguments(deleteFaces)},
        {"VERTICES SPLIT", withoutArguments(splitEdges)},
        {"VERTICES DUPLICATE", withoutArguments(duplicateVertices)},
        {"VERTICES MERGE SINGLE", withoutArguments(mergeVerticesToSingle)},
        {"CREATEFACE", createPickedFace},
    };
}

} // namespace korvane
