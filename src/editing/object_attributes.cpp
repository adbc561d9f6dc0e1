#include "editing/object_attributes.h"

#include <algorithm>
#include <array>

#include "core/enclosure.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/short_list.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/object_kind_commands.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

std::string describeCounts(const SceneObject& object) {
    const Object* part = editor.addedObjectMode ? nullptr : object.part.get();
    if (!part) return formatted("Faces:%u Vertices:%u", object.faceCount(), object.vertexCount());
    return formatted("Faces:%u/%u Vertices:%u/%u", object.faceCount(), part->faceCount(),
                     object.vertexCount(), part->vertexCount());
}

std::string describeExtents(SceneObject& object) {
    computeObjectWorldGeometry(object);
    measureWorldBox(object);
    const auto box = object.vertices.empty() ? std::array<float, 6>{} : object.worldBox;
    std::string text;
    for (int axis = 0; axis < 3; ++axis)
        text += formatted("\r\n%c:[%4.2f][%4.2f]", 'X' + axis, box[2 * axis], box[2 * axis + 1]);
    return text;
}

// The second texture is what a face mirrors. Faces without one get the scene's first texture.
void giveEnvironmentTexture(SceneObject& object) {
    const auto isUsed = [](int slot) {
        return slot >= 0 && slot < sceneTextureCount && theScene.textureSlots[slot].used;
    };
    int16_t first = 0;
    while (first < sceneTextureCount && !isUsed(first)) ++first;
    for (Face& face : changeMesh(object).faces)
        if (!isUsed(face.texture2)) face.texture2 = isUsed(first) ? first : int16_t(-1);
}

} // namespace

bool isObjectName(std::string_view name) {
    const auto isShown = [](char c) { return (c >= ' ' && c <= 'z') || c == '\xB0'; };
    return name.size() <= longestObjectName && std::ranges::all_of(name, isShown);
}

Result<void> renameObject(SceneObject& object, const std::string& name) {
    const std::string cut = name.substr(0, longestObjectName);
    if (cut == object.name) return {};
    if (!isObjectName(cut))
        return refused("A name cannot hold letters with accents, nor the signs { | } ~.");
    changeMesh(object).name = cut;
    return {};
}

Result<void> setCurrentObjectEnvironment(uint8_t value) {
    SceneObject* object = currentObject();
    if (!object) return notDone();
    if (value) giveEnvironmentTexture(*object);
    changeMesh(*object).envMapping = value;
    recordMacroText("ENV " + std::to_string(value));
    return {};
}

Result<void> setCurrentObjectAttribute(uint32_t kind) {
    SceneObject* object = currentObject();
    if (!object) return notDone();
    if (auto fits = checkKindFits(*object, kind); !fits) return fits;
    changeMesh(*object).attribute = kind;
    recordMacroText("ATTR " + std::to_string(int32_t(kind)));
    return {};
}

void tellWhenInsideOut(const std::vector<const SceneObject*>& changed) {
    std::vector<std::string> names;
    for (const SceneObject* object : changed)
        if (!editor.addedObjectMode && object->attribute != kindInterior &&
            showsItsInside(*object, false))
            names.push_back(describe(*object));
    if (names.empty()) return;
    if (!editor.multipleSelectionMode)
        return remark("The object is inside out now. \"Invert Normals\" (Ctrl+5) turns it.");
    remark("Inside out now: " + shortList(names) +
           ". \"Invert Normals\" (Ctrl+5) turns all that is selected.");
}

CurrentObjectInfo formatCurrentObjectInfo() {
    SceneObject* object = currentObject();
    if (!object) return {};
    const Vec3 at = object->position;
    const auto& lights = object->lightIndices;
    std::string text = formatted("Position:%f %f %f\r\n", at.x, at.y, at.z);
    text += formatted("Object:%d [%s]\r\n", editor.currentObjectIndex, object->name.c_str());
    text +=
        formatted("Plan Reflection:%d Keys:%u\r\n", int(object->planeCount), object->frameCount());
    text += describeCounts(*object) + "\r\n";
    text += editor.addedObjectMode
                ? formatted("Tag:%d", object->cellIndex)
                : formatted("Lights:[%d][%d][%d]", lights[0], lights[1], lights[2]);
    text += formatted("\r\nRadius:%f", computeBoundingRadius(*object));
    if (!editor.addedObjectMode) text += describeExtents(*object);
    const Vec3 turned = object->rotation;
    text += formatted("\r\nRotation:%4.2f %4.2f %4.2f", turned.x, turned.y, turned.z);
    return {object->name, text};
}

MacroWords attributeWords() {
    return {
        {"ATTR", withInteger([](int kind) { return setCurrentObjectAttribute(uint32_t(kind)); })},
        {"ENV", withInteger([](int value) { return setCurrentObjectEnvironment(uint8_t(value)); })},
    };
}

} // namespace korvane
