#include "editing/selection_commands.h"

#include <algorithm>

#include "core/text_scanners.h"
#include "editing/edit_objects.h"
#include "editing/object_attributes.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

void markAll(const ObjectList& list, bool selected) {
    for (const auto& object : list) object->selected = selected;
}

// Gives the last one marked, or null.
const SceneObject* markContaining(const ObjectList& list, std::string ObjectValues::*text,
                                  const std::string& part) {
    const SceneObject* last = nullptr;
    for (const auto& object : list) {
        object->selected = containsSubstring((*object).*text, part);
        if (object->selected) last = object.get();
    }
    if (!last)
        remark(std::string("No ") + (&list == &theScene.worldObjects ? "world" : "added") +
               " object has \"" + part + "\" in its " + (text == &Object::name ? "name" : "text") +
               ". Capitals and small letters count.");
    return last;
}

// The marks of the other list go.
void beginMultipleSelection(bool ofAdded, const SceneObject* current = nullptr) {
    const bool staysWithAdded = ofAdded && editor.addedObjectMode && !editor.vegetalEditMode;
    const SelectionState before = editor;
    resetEditModes();
    setAddedObjectMode(ofAdded);
    if (staysWithAdded) {
        editor.currentObjectIndex = before.currentObjectIndex;
        editor.secondObjectIndex = before.secondObjectIndex;
    }
    editor.multipleSelectionMode = true;
    markAll(ofAdded ? theScene.worldObjects : theScene.addedObjects, false);
    editor.currentObjectIndex = std::max(editor.currentObjectIndex, 0);
    clampObjectIndexes();
    if (!current) return;
    if (current != currentObject()) makeCurrent(*current);
    remark(tellSelected(editedObjects()));
}

Result<void> selectAll(bool added) {
    const ObjectList& list = added ? theScene.addedObjects : theScene.worldObjects;
    if (list.empty()) return nothingToDo();
    beginMultipleSelection(added);
    markAll(list, true);
    remark(tellSelected(list));
    return {};
}

} // namespace

std::string tellSelected(const ObjectList& list) {
    const auto count = std::ranges::count_if(list, [](const auto& each) { return each->selected; });
    if (count == 0) return "No object is selected.";
    return count == 1 ? "1 object is selected." : formatted("%td objects are selected.", count);
}

Result<void> selectAllWorld() { return selectAll(false); }
Result<void> selectAllAdded() { return selectAll(true); }

Result<void> invertSelection() {
    if (editor.vegetalEditMode) return notDone();
    for (const auto& object : editedObjects()) object->selected = !object->selected;
    if (editor.multipleSelectionMode) remark(tellSelected(editedObjects()));
    return {};
}

void selectWorldByName(const std::string& part) {
    const bool staysWithAdded = editor.addedObjectMode;
    if (staysWithAdded) {
        if (!editor.multipleSelectionMode) markAll(theScene.addedObjects, false);
        beginMultipleSelection(true);
    }
    const SceneObject* last = markContaining(theScene.worldObjects, &Object::name, part);
    if (!staysWithAdded)
        beginMultipleSelection(false, last);
    else if (last)
        remark(tellSelected(theScene.worldObjects) +
               " They are world objects, and you still edit the added ones.");
}

void selectAddedByName(const std::string& part) {
    beginMultipleSelection(true, markContaining(theScene.addedObjects, &Object::name, part));
}

void selectAddedByScript(const std::string& part) {
    if (const SceneObject* last = markContaining(theScene.addedObjects, &Object::text, part))
        beginMultipleSelection(true, last);
}

Result<void> setObjectNames(const std::string& name) {
    const bool several = editor.multipleSelectionMode;
    int count = 0;
    for (const auto& object : several ? editedObjects() : theScene.worldObjects) {
        if (several && !object->selected) continue;
        if (auto renamed = renameObject(*object, name); !renamed) return renamed;
        ++count;
    }
    const std::string named = '"' + name.substr(0, longestObjectName) + "\" now.";
    remark(count == 0   ? "No object was renamed: none is selected."
           : count == 1 ? "1 object is named " + named
                        : formatted("%d objects are named ", count) + named);
    return {};
}

Result<void> numberObjectNames() {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects}) {
        const std::string prefix = list == &theScene.worldObjects ? "WO " : "WOA ";
        for (size_t i = 0; i < list->size(); ++i)
            if (auto renamed = renameObject(*(*list)[i], prefix + std::to_string(i)); !renamed)
                return renamed;
    }
    return {};
}

} // namespace korvane
