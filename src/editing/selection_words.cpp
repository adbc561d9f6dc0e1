#include "editing/selection_words.h"

#include <utility>

#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/surface_commands.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

MacroFunction setter(void (*set)()) {
    return [set](const MacroArguments&) {
        set();
        return Result<void>();
    };
}

// Journals tell that such a command was given.
Result<void> isLeftOut(const MacroArguments&) { return refused("a replay leaves this out"); }

// The height that the next object is taken to have may stand behind it.
MacroFunction placementSetter(int placement) {
    return [placement](const MacroArguments& arguments) {
        generatedObjectParams.application = placement;
        const auto height = arguments.integer(0);
        generatedObjectParams.isHeightTold = height && *height >= 0;
        if (generatedObjectParams.isHeightTold) generatedObjectParams.dimensionY = *height;
        return Result<void>();
    };
}

void flipMultipleSelection() {
    editor.multipleSelectionMode = !editor.multipleSelectionMode;
    deselectAllObjects();
}

// An object that does not exist is current all the same: later lines then find none to work on.
Result<void> select(int number) {
    const auto missing = [number] {
        return refused("there is no object " + std::to_string(number));
    };
    if (number < -1 || number >= maxSceneObjects) return missing();
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, number);
    if (number >= 0 && !currentObject()) return missing();
    if (editor.multipleSelectionMode && currentObject()) currentObject()->selected = true;
    return {};
}

// Vertices are selected in place of the others, faces beside them.
Result<void> tag(const MacroArguments& arguments, bool tagged) {
    SceneObject* object = currentObject();
    const auto numbers = arguments.integersFrom(0);
    if (!object || !numbers) return notDone();
    const bool vertices = editor.vertexSelectionMode && tagged;
    if (!vertices && !editor.faceSelectionMode)
        return refused(tagged ? "neither faces nor vertices are edited" : "no faces are edited");
    if (vertices)
        for (Vertex& vertex : object->vertices) vertex.selectMark = 0;
    const uint32_t count = vertices ? object->vertexCount() : object->faceCount();
    for (const int number : *numbers) {
        if (uint32_t(number) >= count)
            notePartialRefusal((vertices ? "there is no vertex " : "there is no face ") +
                               std::to_string(number));
        else if (vertices)
            object->vertices[number].selectMark = 1;
        else
            object->faces[number].group = tagged;
    }
    object->changed = 1;
    return {};
}

void toggleMode(bool& mode, bool& other) {
    mode = !mode;
    other = false;
}

} // namespace

void resetRecordedModes() {
    editor.addedObjectMode = false; // the numbers stay, for the lines that follow
    resetEditModes();
    deselectAllObjects();
    editor.booleanGhosts = true;
    editor.exactBooleans = false;
    generatedObjectParams.style = 0;
    generatedObjectParams.application = placeAtCenter;
}

MacroWords selectionWords() {
    return {
        {"SELECTED", withInteger(select)},
        {"TOGGLE ADDED", setter([] { editor.addedObjectMode = !editor.addedObjectMode; })},
        {"TOGGLE SELECTION", setter(flipMultipleSelection)},
        {"TOGGLE RESET", setter(resetRecordedModes)},
        {"FACES SELECT",
         setter([] { toggleMode(editor.faceSelectionMode, editor.vertexSelectionMode); })},
        {"VERTICES SELECT",
         setter([] { toggleMode(editor.vertexSelectionMode, editor.faceSelectionMode); })},
        {"TAG", [](const MacroArguments& arguments) { return tag(arguments, true); }},
        {"UNTAG", [](const MacroArguments& arguments) { return tag(arguments, false); }},
        {"TAGS RESET", setter(resetTags)},
        {"STYLE1", setter([] { generatedObjectParams.style = 0; })},
        {"STYLE2", setter([] { generatedObjectParams.style = 1; })},
        {"POS1", setter([] { generatedObjectParams.application = placeAtCenter; })},
        {"POS2", placementSetter(placeOnGround)},
        {"POS3", placementSetter(placeUp)},
        {"GHOST", setter([] { editor.booleanGhosts = !editor.booleanGhosts; })},
        {"FULLBOOL", setter([] { editor.exactBooleans = !editor.exactBooleans; })},
        // Old journals hold these beside the lines that do it.
        {"CENTERED", setter([] {})},
        {"ADDED EDIT", setter([] {})},
        {"IMPORT", setter([] {})},
        // And these, which no line does.
        {"ADD VEGETAL", isLeftOut},
        {"GREEN EDIT", isLeftOut},
        {"LIGHT SET", isLeftOut},
        {"LIGHT EDIT", isLeftOut},
        {"FLATTEN", isLeftOut},
        {"UNDO", isLeftOut}, // but behind a step that it takes back
    };
}

} // namespace korvane
