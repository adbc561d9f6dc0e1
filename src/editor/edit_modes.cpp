#include "editor/edit_modes.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "editor/tool_state.h"

namespace korvane {
namespace {

using enum EditMode;
using enum ModeUse;

using Modes = uint32_t;
using Uses = uint32_t;

template <class... Mode>
constexpr Modes modes(Mode... mode) {
    return ((Modes(1) << unsigned(mode)) | ...);
}
template <class... Use>
constexpr Uses uses(Use... use) {
    return ((Uses(1) << unsigned(use)) | ...);
}

constexpr Uses allUses = uses(popupMenu, playKey, chosenByKeys, stepButtons, lightingButton);

// While one of them is on, no other of them can begin.
constexpr Modes exclusive =
    modes(multipleSelection, vegetals, lights, painting, mapping, curve, stretch);
constexpr Modes onMesh = modes(faceSelection, vertexSelection, faceCreation);
constexpr Modes setsDown = modes(lightPosing, vegetalPosing, addedPosing);

// A flag, or the axis along which it works, with 0 for none. A mode needs neither.
struct ModeWord {
    bool EditorState::*flag = nullptr;
    int EditorState::*axis = nullptr;
    constexpr ModeWord() = default;
    constexpr ModeWord(bool EditorState::*word) : flag(word) {}
    constexpr ModeWord(int EditorState::*word) : axis(word) {}
};

struct ModeRow {
    EditMode mode;
    ModeWord word;
    Modes shutOutBy;        // a command cannot begin it while one of these is on
    Modes notOfferedBeside; // nor the toolbar while one of these is
    Uses allows;
    const char* shownName = nullptr;
    Modes keptBy = 0; // it cannot be left while one of these is on
};

// The first one that is on and has a name is shown. A panel's script can begin more than the
// toolbar offers: the mapping view then also selects faces, and a curve bends only what is selected
// of the vertices.
constexpr ModeRow rows[] = {
    {faceCreation, &EditorState::faceCreationMode,
     exclusive | modes(faceSelection, vertexSelection), setsDown, uses(playKey, chosenByKeys),
     "Face Creation"},
    {vertexSelection, &EditorState::vertexSelectionMode, exclusive | modes(faceCreation), setsDown,
     uses(popupMenu, chosenByKeys, stepButtons), "Vertex Selection"},
    {faceSelection, &EditorState::faceSelectionMode, exclusive | modes(faceCreation), setsDown,
     uses(popupMenu, chosenByKeys), "Face Selection"},
    {multipleSelection, &EditorState::multipleSelectionMode, exclusive, onMesh | setsDown, allUses,
     "Multiple Selection"},
    {addedObjects, &EditorState::addedObjectMode, exclusive, 0, allUses, "Added Selection",
     modes(multipleSelection, vegetals)},
    {vegetals, &EditorState::vegetalEditMode, exclusive, onMesh | setsDown,
     uses(popupMenu, playKey, chosenByKeys, stepButtons)},
    {vegetalPosing, &EditorState::poseVegetalMode, 0, modes(addedObjects),
     uses(popupMenu, playKey, chosenByKeys)},
    {addedPosing, &EditorState::poseAddedMode, 0, modes(addedObjects),
     uses(popupMenu, playKey, chosenByKeys)},
    {lights, &EditorState::lightEditMode, exclusive, onMesh | setsDown,
     uses(popupMenu, chosenByKeys, stepButtons)},
    {lightPosing, &EditorState::lightSetMode, exclusive, onMesh | setsDown,
     uses(popupMenu, playKey, chosenByKeys)},
    {bones, &EditorState::bonesEditMode, modes(multipleSelection), 0, allUses},
    {painting, &EditorState::texturePaintingMode, exclusive, onMesh | setsDown,
     uses(playKey, chosenByKeys, lightingButton)},
    {mapping, &EditorState::mappingViewShown, exclusive, onMesh | setsDown, 0},
    {curve, &EditorState::curveMode, exclusive, onMesh | setsDown, uses(playKey)},
    {stretch, &EditorState::stretchMode, exclusive, onMesh | setsDown, uses(playKey)},
};

constexpr bool hasEachModeItsRow() {
    for (size_t i = 0; i < std::size(rows); ++i)
        if (rows[i].mode != EditMode(i)) return false;
    return std::size(rows) == size_t(EditMode::count);
}
static_assert(hasEachModeItsRow());

void keepWorldSelection() {
    editor.savedWorldCurrentIndex = editor.currentObjectIndex;
    editor.savedWorldSecondIndex = editor.secondObjectIndex;
}

void returnToWorldSelection() {
    editor.currentObjectIndex = editor.savedWorldCurrentIndex;
    editor.secondObjectIndex = editor.savedWorldSecondIndex;
    clampObjectIndexes();
}

const ModeRow& rowOf(EditMode mode) { return rows[size_t(mode)]; }

bool isOn(const ModeRow& row) {
    if (row.word.flag) return editor.*row.word.flag;
    return row.word.axis ? editor.*row.word.axis != 0 : editor.modesWithoutWord & modes(row.mode);
}

Modes modesOn() {
    Modes on = 0;
    for (const ModeRow& row : rows)
        if (isOn(row)) on |= modes(row.mode);
    return on;
}

} // namespace

bool isOn(EditMode mode) { return isOn(rowOf(mode)); }

bool canToggle(EditMode mode) {
    const ModeRow& row = rowOf(mode);
    return !(modesOn() & (isOn(row) ? row.keptBy : row.shutOutBy));
}

bool isOffered(EditMode mode) {
    const ModeRow& row = rowOf(mode);
    return canToggle(mode) && (isOn(row) || !(modesOn() & row.notOfferedBeside));
}

void switchMode(EditMode mode, bool on) {
    const ModeWord word = rowOf(mode).word;
    if (word.flag)
        editor.*word.flag = on;
    else if (word.axis)
        editor.*word.axis = on;
    else if (isOn(mode) != on)
        editor.modesWithoutWord ^= modes(mode);
}

bool modesAllow(ModeUse use) {
    return std::ranges::all_of(
        rows, [&](const ModeRow& row) { return !isOn(row) || row.allows & uses(use); });
}

const char* shownModeName() {
    const auto row = std::ranges::find_if(
        rows, [](const ModeRow& each) { return each.shownName && isOn(each); });
    return row == std::end(rows) ? nullptr : row->shownName;
}

void resetEditModes() {
    setVegetalEditMode(false);
    setAddedObjectMode(false);
    for (const ModeRow& row : rows) switchMode(row.mode, false);
    leavePaintingMode();
    editor.vertexUndoCounter = 0;
}

void leavePaintingMode() {
    editor.texturePaintingMode = false;
    settlePaintedTextures();
}

void setAddedObjectMode(bool on) {
    if (std::exchange(editor.addedObjectMode, on) == on) return;
    if (on) editor.worldCreationOverride = false;
    if (editor.vegetalEditMode) return; // the numbers name plants
    on ? keepWorldSelection() : returnToWorldSelection();
}

void setVegetalEditMode(bool on) {
    if (std::exchange(editor.vegetalEditMode, on) == on) return;
    if (!on) {
        editor.addedObjectMode = false;
        returnToWorldSelection();
    } else if (!editor.addedObjectMode) { // else that mode has kept it
        keepWorldSelection();
    }
}

void deselectAllObjects() {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) object->selected = false;
}

void endDrags() {
    ++toolInterruptions;
    if (editor.selectionRectState.pressed) editor.mouseButtonState = false;
    if (editor.selectionRectState.rightPressed) editor.viewMouseMode = false;
    editor.selectionRectState = {};
    editor.rubberBand = RubberBand::none;
    editor.textureDragActive = false;
    editor.translationMappingMode = 0;
    editor.rotationMappingMode = editor.scalingMappingMode = false;
    editor.paintRequested = true;
}

} // namespace korvane
