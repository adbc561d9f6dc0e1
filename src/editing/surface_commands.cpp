#include "editing/surface_commands.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/selection.h"
#include "core/solid.h"
#include "editing/edit_meshes.h"
#include "editing/journal.h"
#include "editor/editor_state.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

Result<void> setTextureWhere(int texture, const std::function<bool(const Face&, size_t)>& takes) {
    if (texture < 0 || texture >= sceneTextureCount)
        return refused("there is no texture " + std::to_string(texture) + ", only 0 to " +
                       std::to_string(sceneTextureCount - 1));
    return changeMeshes(currentObjectAlone(), [&](Object& object) {
        for (size_t i = 0; i < object.faces.size(); ++i)
            if (takes(object.faces[i], i)) object.faces[i].texture = int16_t(texture);
    });
}

bool isGround(const Face& face) { return face.normal.y < -0.5f; }

int16_t Face::*fieldFor(TextureChoice choice) {
    return choice.environment ? &Face::texture2 : &Face::texture;
}

std::vector<SceneObject*> severalObjectsToTexture() {
    if (!editor.multipleSelectionMode) return allObjectsOf(theScene.worldObjects);
    std::vector<SceneObject*> objects = objectsToEdit();
    const SceneObject* current = currentObject();
    if (!objects.empty() || !current) return objects;
    for (const auto& object : editedObjects())
        if (object->name == current->name) objects.push_back(object.get());
    return objects;
}

// Returns the line that does the same to the current object; none when no face is reached.
std::string textureFaces(SceneObject& object, TextureChoice choice, TextureReach reach) {
    const bool whole = reach == TextureReach::wholeObjects;
    const bool ground = reach == TextureReach::groundFaces;
    std::vector<size_t> faces;
    for (size_t i = 0; i < object.faces.size(); ++i)
        if (whole || (ground ? isGround(object.faces[i]) : isSelected(object.faces[i])))
            faces.push_back(i);
    if (faces.empty()) return {};
    changeMesh(object);
    for (const size_t i : faces) object.faces[i].*fieldFor(choice) = int16_t(choice.texture);

    const std::string number = std::to_string(choice.texture);
    if (whole) return "TEXTURE " + number;
    if (ground && !editor.addedObjectMode) return "FACES TEXTURE GROUND " + number;
    std::string line = "FACES TEXTURE " + number;
    for (const size_t i : faces) line += ' ' + std::to_string(i);
    return line;
}

// The words know only the current object, so each takes its turn as that.
void textureSelectedObjects(TextureChoice choice, TextureReach reach) {
    const auto select = [](const SceneObject& object) {
        recordMacroText("SELECTED " + std::to_string(numberOf(object)));
        editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, numberOf(object));
    };
    const SceneObject* current = currentObject();
    for (SceneObject* object : objectsToEdit()) {
        std::string line = textureFaces(*object, choice, reach);
        if (line.empty() || choice.environment) continue;
        select(*object);
        recordMacroText(std::move(line));
    }
    if (current && current->selected && current != currentObject()) select(*current);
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

} // namespace

Result<void> setObjectTexture(int texture) {
    return setTextureWhere(texture, [](const Face&, size_t) { return true; });
}

Result<void> setFacesTexture(int texture, const std::vector<int>& faces) {
    if (faces.empty()) return notDone();
    std::vector<int> sorted = faces;
    std::ranges::sort(sorted);
    const auto done = setTextureWhere(
        texture, [&](const Face&, size_t i) { return std::ranges::binary_search(sorted, int(i)); });
    for (const int face : {sorted.front(), sorted.back()})
        if (done && uint32_t(face) >= currentObject()->faceCount())
            notePartialRefusal("there is no face " + std::to_string(face));
    return done;
}

Result<void> setGroundTexture(int texture) {
    if (editor.addedObjectMode) return notDone();
    return setTextureWhere(texture, [](const Face& face, size_t) { return isGround(face); });
}

Result<void> applyTextureChoice(TextureChoice choice, TextureReach reach) {
    if (reach == TextureReach::severalObjects)
        return changeMeshes(severalObjectsToTexture(), [choice](Object& object) {
            for (Face& face : object.faces) face.*fieldFor(choice) = int16_t(choice.texture);
        });
    if (editor.multipleSelectionMode) {
        textureSelectedObjects(choice, reach);
        return {};
    }
    SceneObject* object = currentObject();
    if (!object) return notDone();
    // An added object has no ground.
    if (editor.addedObjectMode && reach == TextureReach::groundFaces)
        reach = TextureReach::taggedFaces;
    std::string line = textureFaces(*object, choice, reach);
    if (!line.empty() && !choice.environment) recordMacroText(std::move(line));
    return {};
}

Result<void> replaceTexture(int old, int texture) {
    if (texture < 0 || texture >= sceneTextureCount || !theScene.textureSlots[texture].used)
        return refused("There is no texture " + std::to_string(texture) + ".");
    const auto wearsOld = [old](const Face& face) { return face.texture == old; };
    const auto replaceIn = [&](Object& mesh) {
        for (Face& face : mesh.faces)
            if (wearsOld(face)) face.texture = int16_t(texture);
    };
    for (SceneObject* object : objectsOfBothLists()) {
        const bool isLost =
            object->solid && std::ranges::any_of(object->solid->mesh().faces, wearsOld);
        if (!isLost && std::ranges::none_of(object->faces, wearsOld)) continue;
        replaceIn(changeMesh(*object));
        if (isLost) changeSolid(*object, replaceIn, true); // with the walls that may come back
    }
    for (int i = 0; i < int(theScene.vegetals.size()); ++i)
        for (const auto numbers : {&VegetalParams::textures, &VegetalParams::bumps})
            if (std::ranges::count(theScene.vegetals[i].params.*numbers, old) > 0)
                std::ranges::replace(changeVegetal(i).params.*numbers, old, texture);
    return {};
}

Result<void> setTransparency() {
    SceneObject* object = currentObject();
    if (!object || !isAnyFaceSelected(*object)) return notDone();
    for (Face& face : changeMesh(*object).faces)
        if (isSelected(face)) face.selectMark = 1;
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
        object.reflectionFlag = 0;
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
