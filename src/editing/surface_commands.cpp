#include "editing/surface_commands.h"

#include <algorithm>

#include "editing/edit_meshes.h"
#include "editor/editor_state.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

Result<void> setTextureWhere(int texture, const std::function<bool(const Face&, size_t)>& takes) {
    if (texture < 0 || texture >= sceneTextureCount) return notDone();
    return changeMeshes(currentObjectAlone(), [&](Object& object) {
        for (size_t i = 0; i < object.faces.size(); ++i)
            if (takes(object.faces[i], i)) object.faces[i].texture = int16_t(texture);
    });
}

void makeOpaque(Object& object) {
    for (Face& face : object.faces) face.selectMark = 0;
}

void makeOpaqueAndWhite(Object& object) {
    makeOpaque(object);
    for (Vertex& vertex : object.vertices) vertex.colour = Vertex().colour;
}

std::vector<SceneObject*> worldObjectsToEdit() {
    return editor.addedObjectMode ? std::vector<SceneObject*>() : objectsToEdit();
}

std::vector<SceneObject*> objectsOfBothLists() {
    std::vector<SceneObject*> objects = allObjectsOf(theScene.worldObjects);
    for (const auto& added : theScene.addedObjects) objects.push_back(added.get());
    return objects;
}

} // namespace

Result<void> setObjectTexture(int texture) {
    return setTextureWhere(texture, [](const Face&, size_t) { return true; });
}

Result<void> setFacesTexture(int texture, const std::vector<int>& faces) {
    if (faces.empty()) return notDone();
    std::vector<int> sorted = faces;
    std::ranges::sort(sorted);
    return setTextureWhere(
        texture, [&](const Face&, size_t i) { return std::ranges::binary_search(sorted, int(i)); });
}

Result<void> setGroundTexture(int texture) {
    if (editor.addedObjectMode) return notDone();
    return setTextureWhere(texture, [](const Face& face, size_t) { return face.normal.y < -0.5f; });
}

Result<void> setTransparency() {
    const auto isTagged = [](const Face& face) { return face.group == 1; };
    SceneObject* object = currentObject();
    if (!object || std::ranges::none_of(object->faces, isTagged)) return notDone();
    for (Face& face : changeMesh(*object).faces)
        if (isTagged(face)) face.selectMark = 1;
    return {};
}

Result<void> resetColours() { return changeMeshes(currentObjectAlone(), makeOpaqueAndWhite); }

Result<void> resetAllColours() {
    return changeMeshes(allObjectsOf(editedObjects()), makeOpaqueAndWhite);
}

Result<void> resetReflectionFaces() { return changeMeshes(worldObjectsToEdit(), makeOpaque); }

Result<void> resetReflectionPlanes() {
    return changeMeshes(worldObjectsToEdit(), [](Object& object) {
        makeOpaque(object);
        object.planeCount = 0;
    });
}

void resetTags() {
    for (SceneObject* object : objectsOfBothLists()) clearFaceTags(*object);
    flagAllObjectsChanged(theScene);
}

Result<void> resetAllTags() {
    return changeMeshes(objectsOfBothLists(), [](Object& object) {
        clearSelectionAndMarks(object);
        object.reflectionFlag = object.viewFlag = object.drawnFlag = 0;
        object.cellIndex = 0;
    });
}

MacroWords surfaceWords() {
    const auto setListedFaces = [](const MacroArguments& arguments) {
        const auto texture = arguments.integer(0);
        const auto faces = arguments.integersFrom(1);
        return texture && faces ? setFacesTexture(*texture, *faces) : notDone();
    };
    return {
        {"TEXTURE", withInteger(setObjectTexture)},
        {"FACES TEXTURE", setListedFaces},
        {"FACES TEXTURE GROUND", withInteger(setGroundTexture)},
        {"REFLECTION RESET", withoutArguments(resetReflectionFaces)},
    };
}

} // namespace korvane
