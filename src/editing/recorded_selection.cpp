#include "editing/recorded_selection.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <utility>

#include "core/selection.h"
#include "editing/generated_objects.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

template <class Number>
std::vector<Number> without(const std::vector<Number>& all, const std::vector<Number>& some) {
    std::vector<Number> rest;
    std::ranges::set_difference(all, some, std::back_inserter(rest));
    return rest;
}

std::vector<uint32_t> marksOf(const Object& object, MeshPart part) {
    std::vector<uint32_t> marks;
    const bool faces = part == MeshPart::faces;
    for (uint32_t i = 0; i < (faces ? object.faceCount() : object.vertexCount()); ++i)
        if (faces ? isSelected(object.faces[i]) : object.vertices[i].selectMark) marks.push_back(i);
    return marks;
}

bool othersHaveSelectedFaces(const SceneObject& object) {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& other : *list)
            if (other.get() != &object && isAnyFaceSelected(*other)) return true;
    return false;
}

bool hasSameObjects(const RecordedSelection& said, const RecordedSelection& wanted) {
    return said.added == wanted.added && said.current == wanted.current &&
           said.second == wanted.second && said.objects == wanted.objects;
}

bool marksStayKnown(const RecordedSelection& said, const RecordedSelection& wanted) {
    return said.marks && said.part == wanted.part && hasSameObjects(said, wanted);
}

struct SelectionWriter {
    RecordedSelection& said;
    const RecordedSelection& wanted;
    std::vector<std::string> lines{};

    void toggle(bool& state, bool to, const char* word) {
        if (std::exchange(state, to) != to) lines.emplace_back(word);
    }

    void list(std::string line, const std::vector<uint32_t>& numbers) {
        for (const uint32_t number : numbers) line += ' ' + std::to_string(number);
        lines.push_back(std::move(line));
    }

    void select(int number) {
        lines.push_back("SELECTED " + std::to_string(number));
        said.second = std::exchange(said.current, number);
        said.marks.reset();
    }

    void resetUnknownModes() {
        if (said.modesKnown) return;
        lines.emplace_back("TOGGLE RESET");
        said = {};
        forgetObjects(said);
    }

    void writeSettings() {
        RecordedSettings& now = said.settings;
        const RecordedSettings& to = wanted.settings;
        if (now.style != to.style) lines.push_back("STYLE" + std::to_string(to.style + 1));
        if (now.application != to.application || now.dimensionY != to.dimensionY)
            lines.push_back(
                "POS" + std::to_string(to.application + 1) +
                (to.application == placeAtCenter ? "" : ' ' + std::to_string(to.dimensionY)));
        toggle(now.booleanGhosts, to.booleanGhosts, "GHOST");
        toggle(now.exactBooleans, to.exactBooleans, "FULLBOOL");
        now = to;
    }

    void writeIndexes() {
        if (said.current == wanted.current && said.second == wanted.second) return;
        if (said.current != wanted.second) select(wanted.second);
        select(wanted.current);
    }

    // In a multiple selection an object cannot become current without being selected, and none can
    // be let go without all the others. So `said` may end with another current object.
    void writeObjects() {
        if (!wanted.multiple || said.added != wanted.added ||
            !std::ranges::includes(wanted.objects, said.objects)) {
            toggle(said.multiple, false, "TOGGLE SELECTION");
            said.objects.clear();
        }
        if (said.added != wanted.added) said.marks.reset();
        toggle(said.added, wanted.added, "TOGGLE ADDED");
        if (!said.multiple) writeIndexes();
        if (!wanted.multiple) return;

        toggle(said.multiple, true, "TOGGLE SELECTION");
        for (const int number : without(wanted.objects, said.objects)) select(number);
        said.objects = wanted.objects;
        const auto isSelected = [&](int n) { return std::ranges::binary_search(said.objects, n); };
        if (isSelected(wanted.current) && isSelected(wanted.second))
            writeIndexes();
        else if (isSelected(wanted.current) && said.current != wanted.current)
            select(wanted.current);
    }

    void writeMarks() {
        if (said.part != wanted.part) {
            const MeshPart toggled = wanted.part == MeshPart::none ? said.part : wanted.part;
            lines.emplace_back(toggled == MeshPart::faces ? "FACES SELECT" : "VERTICES SELECT");
            said.part = wanted.part;
            said.marks.reset();
        }
        if (!wanted.marks || said.marks == wanted.marks || said.current != wanted.current) return;
        if (wanted.part == MeshPart::vertices) {
            list("TAG", *wanted.marks);
        } else {
            const std::vector<uint32_t> surelyTagged = said.marks.value_or(std::vector<uint32_t>());
            std::vector<uint32_t> maybeTagged = surelyTagged;
            if (!said.marks && said.anyFaceTagged) {
                maybeTagged.resize(wanted.facesToUntag);
                std::iota(maybeTagged.begin(), maybeTagged.end(), 0u);
                if (maybeTagged.empty()) toggle(said.anyFaceTagged, false, "TAGS RESET");
            }
            if (const auto gone = without(maybeTagged, *wanted.marks); !gone.empty())
                list("UNTAG", gone);
            if (const auto fresh = without(*wanted.marks, surelyTagged); !fresh.empty())
                list("TAG", fresh);
            said.anyFaceTagged |= wanted.anyFaceTagged;
        }
        said.marks = wanted.marks;
    }
};

} // namespace

void forgetObjects(RecordedSelection& said) {
    said.current = said.second = unknownObject;
    if (said.multiple) said.objects = {unknownObject};
    said.marks.reset();
    said.anyFaceTagged = true;
}

RecordedSettings presentSettings() {
    const GeneratedObjectParams& params = generatedObjectParams;
    return {params.style, params.application,
            params.application == placeAtCenter ? 0 : params.dimensionY, editor.booleanGhosts,
            editor.exactBooleans};
}

RecordedSelection presentSelection() {
    return presentSelection(editor.faceSelectionMode     ? MeshPart::faces
                            : editor.vertexSelectionMode ? MeshPart::vertices
                                                         : MeshPart::none);
}

RecordedSelection presentSelection(MeshPart part) {
    RecordedSelection now;
    now.settings = presentSettings();
    now.added = editor.addedObjectMode;
    if (editor.vegetalEditMode) return now; // a replay has no plants
    now.current = editor.currentObjectIndex;
    now.second = editor.secondObjectIndex;
    now.multiple = editor.multipleSelectionMode;
    for (int i = 0; now.multiple && i < int(editedObjects().size()); ++i)
        if (editedObjects()[i]->selected) now.objects.push_back(i);

    now.part = part;
    if (now.part != MeshPart::none && currentObject()) {
        now.marks = marksOf(*currentObject(), now.part);
        now.anyFaceTagged = now.part == MeshPart::faces && !now.marks->empty();
        if (now.part == MeshPart::faces) now.facesToUntag = currentObject()->faceCount();
    }
    return now;
}

RecordedSelection allowTagsReset(RecordedSelection present, const RecordedSelection* said) {
    // Looking at all faces of the scene is too much for each step of a move.
    if (present.facesToUntag && said && said->anyFaceTagged && !marksStayKnown(*said, present) &&
        !othersHaveSelectedFaces(*currentObject()))
        present.facesToUntag = 0;
    return present;
}

RecordedSelection currentAlone(RecordedSelection wanted, const RecordedSelection* said) {
    if (wanted.multiple && !(said && said->multiple && hasSameObjects(*said, wanted))) {
        wanted.multiple = false;
        wanted.objects.clear();
    }
    return wanted;
}

RecordedSelection selectionAfterLine(const RecordedSelection& said,
                                     const RecordedSelection& atStart, bool listsChanged) {
    RecordedSelection after = presentSelection();
    after.anyFaceTagged |= said.anyFaceTagged;
    if (!said.multiple) {
        after.multiple = false;
        after.objects.clear();
    }
    // To world objects that were chosen before the others, of which a replay knows nothing.
    const bool returns = atStart.added && !after.added;
    if (!returns && said.current == atStart.current && said.second == atStart.second) return after;
    if (returns || listsChanged || after.current != atStart.current ||
        after.second != atStart.second) {
        after.current = after.second = unknownObject;
    } else {
        after.current = said.current;
        after.second = said.second;
    }
    if (after.current != atStart.current) after.marks.reset();
    return after;
}

std::vector<std::string> linesToSelect(RecordedSelection& said, const RecordedSelection& wanted) {
    SelectionWriter writer{said, wanted};
    writer.resetUnknownModes();
    writer.writeSettings();
    writer.writeObjects();
    writer.writeMarks();
    return std::move(writer.lines);
}

} // namespace korvane
