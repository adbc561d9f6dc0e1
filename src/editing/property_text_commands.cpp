#include "editing/property_text_commands.h"

#include <utility>

#include "editing/edit_objects.h"
#include "editing/object_kind_commands.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

const std::string lineEnd = "\r\n";

std::string initLine(const std::string& order) { return "INIT : " + order + lineEnd; }

SceneObject* currentAddedObject() { return editor.addedObjectMode ? currentObject() : nullptr; }

Result<void> appendLine(const std::string& order) {
    SceneObject* object = currentAddedObject();
    if (!object) return notDone();
    const std::string before = object->text.empty() ? "" : object->text + lineEnd;
    return setPropertyText(*object, before + initLine(order));
}

Result<void> appendLink(std::string order) {
    const SceneObject* object = currentAddedObject();
    if (!object) return notDone();
    order += " (";
    for (uint32_t i = 0; i < object->vertexCount(); ++i)
        if (object->vertices[i].selectMark) order += ' ' + std::to_string(i);
    return appendLine(order + ')');
}

Result<void> rewriteAddedTexts(std::string (*rewritten)(const std::string&)) {
    const auto objects = addedObjectsToSet();
    if (!objects) return objects.refusal();
    return editEach(*objects, [&](SceneObject& object) {
        return setPropertyText(object, rewritten(object.text));
    });
}

} // namespace

Result<void> setPropertyText(SceneObject& object, std::string text) {
    if (text == object.text) return {};
    if (!object.morphFrames.empty() && !text.empty())
        return refused("An object with morph frames cannot keep a property text.");
    changeMesh(object).text = std::move(text);
    parseObjectPropertyString(object);
    return {};
}

Result<void> addStaticPhysicLink() { return appendLink("SLINK"); }

Result<void> addPhysicLink() {
    if (!currentAddedObject()) return notDone();
    if (!secondObject() || secondObject() == currentObject()) return nothingToDo();
    return appendLink('[' + std::to_string(editor.secondObjectIndex) + "] DLINK");
}

Result<void> addDeformableLine(bool withWind) {
    return appendLine(withWind ? "DYNAMIC ATTACHMENT WIND" : "DYNAMIC ATTACHMENT");
}

Result<void> addSelectionContext() {
    std::string numbers;
    for (int i = 0; i < theScene.worldObjectCount(); ++i)
        if (theScene.worldObjects[i]->selected)
            numbers.append(numbers.empty() ? "" : " ").append(std::to_string(i));
    return appendLine("CONTEXT (" + numbers + ')');
}

Result<void> setAddedBlocking() {
    return rewriteAddedTexts(
        [](const std::string& text) { return initLine("SET BLOCKING") + text; });
}

Result<void> resetAddedScripts() {
    return rewriteAddedTexts([](const std::string&) { return std::string(); });
}

} // namespace korvane
