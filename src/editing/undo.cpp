#include "editing/undo.h"

#include <algorithm>
#include <array>
#include <deque>
#include <new>
#include <optional>
#include <span>
#include <unordered_map>
#include <utility>

#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/lit_meshes.h"
#include "editing/object_bones.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "editor/settings.h"
#include "editor/work_number.h"
#include "lighting/lighting_run.h"
#include "lighting/links.h"
#include "platform/heap.h"

namespace korvane {
namespace {

struct UndoNote {
    std::function<void()> takeBack;
    const SceneObject* object;
    KeptOfObject kept;
    uint64_t bytes = 0;
    bool ofEdit = true; // or of what follows from one
};

// The object whose selected vertices a step moves.
struct VertexRun {
    const SceneObject* object = nullptr;
    std::vector<bool> selected{};
    bool operator==(const VertexRun&) const = default;
};

using ListLengths = std::array<size_t, 4>;

ListLengths listLengths() {
    return {theScene.worldObjects.size(), theScene.addedObjects.size(), theScene.vegetals.size(),
            size_t(theScene.lightCount())};
}

using KeptObjects = std::unordered_map<const SceneObject*, KeptOfObject>;

bool holds(const KeptObjects& kept, const SceneObject& object, KeptOfObject needed) {
    const auto found = kept.find(&object);
    return found != kept.end() && found->second >= needed;
}

struct UndoSlot {
    UndoableCommand command;
    SelectionState selection = editor;
    JournalMark journal = markJournal();
    std::vector<UndoNote> notes{};
    KeptObjects kept{};
    uint64_t bytes = 0;
    VertexRun vertexRun{};
    bool joinsNewest = false; // of the open step
    ListLengths lengthsAfter{};
    int shownKeyAfter = 0;
    int lightingRunsBefore = lightingRunCount();
    int workBefore = 0, workAfter = 0; // `workNumber`

    void add(UndoNote note) {
        if (note.object) kept[note.object] = std::max(kept[note.object], note.kept);
        bytes += note.bytes;
        notes.push_back(std::move(note));
    }

    void add(std::vector<UndoNote> more) {
        for (UndoNote& note : more) add(std::move(note));
    }

    void takeBackTo(size_t count) {
        for (; notes.size() > count; notes.pop_back()) notes.back().takeBack();
        kept.clear();
        bytes = 0;
        add(std::exchange(notes, {}));
    }
};

std::deque<UndoSlot> undoSlots; // the newest first
std::optional<UndoSlot> openStep;
uint64_t lastSerial = 0;

// The user's modes stay as they are now, so the numbers count only where they name the same list.
void restoreSelection(const SelectionState& earlier) {
    if (earlier.vegetalEditMode && canToggle(EditMode::vegetals)) setVegetalEditMode(true);
    if (theScene.vegetals.empty()) setVegetalEditMode(false);

    editor.currentLightIndex = earlier.currentLightIndex;
    if (editor.vegetalEditMode == earlier.vegetalEditMode) {
        setAddedObjectMode(earlier.addedObjectMode);
        editor.currentObjectIndex = earlier.currentObjectIndex;
        editor.secondObjectIndex = earlier.secondObjectIndex;
    }
    if (theScene.addedObjects.empty()) setAddedObjectMode(false);
    clampObjectIndexes();
}

size_t countJoints(const SceneObject* figure) {
    return figure ? figure->skeleton->bones.size() : 0;
}

// A scene that was lit before an edit is again as it was lit when that is taken back. Of one that
// was lit since, the lighting shows what has gone again.
void takeBackAndKeepLighting(UndoSlot& step, size_t count) {
    const bool wasComputed = theScene.lightingComputed, wasShown = theScene.lightingShown;
    const KeptObjects restored = step.kept;
    const int lamps = theScene.lightCount();
    step.takeBackTo(count);
    if (!wasComputed && !theScene.lightingComputed) return;

    const auto hasNewMesh = [&](const auto& object) {
        return holds(restored, *object, KeptOfObject::mesh);
    };
    const bool wasLitSince = step.lightingRunsBefore != lightingRunCount();
    const bool haveComeBack = !theScene.lightingComputed; // world objects
    if (wasLitSince && (haveComeBack || theScene.lightCount() != lamps ||
                        std::ranges::any_of(theScene.worldObjects, hasNewMesh)))
        return forgetLighting();
    if (haveComeBack) {
        buildWorldObjectLinks(theScene);
        theScene.lightingComputed = true;
        theScene.lightingShown = wasShown;
    }
    completeLitBuffers();
}

void dropStepsBehind(size_t newest) {
    if (newest < undoSlots.size())
        undoSlots.erase(undoSlots.begin() + std::ptrdiff_t(newest), undoSlots.end());
}

// The newest stays, however large it is.
size_t countStepsWithin(uint64_t bytes) {
    size_t count = 0;
    uint64_t taken = 0;
    for (const UndoSlot& step : undoSlots) {
        taken += step.bytes;
        if (count > 0 && taken > bytes) break;
        ++count;
    }
    return count;
}

void closeStep() {
    completeLitBuffers();
    UndoSlot step = *std::exchange(openStep, std::nullopt);
    // The rest of a drag is no new change, unless the scene was saved in between.
    if (step.joinsNewest && editor.changeCounter == 0) noteLastAction();
    if (std::ranges::none_of(step.notes, &UndoNote::ofEdit)) { // such as an export
        if (!undoSlots.empty()) undoSlots.front().add(std::move(step.notes));
        return;
    }
    if (!step.vertexRun.object) editor.vertexUndoCounter = 0;
    if (step.joinsNewest) {
        undoSlots.front().add(std::move(step.notes));
        undoSlots.front().command.serial = step.command.serial;
    } else {
        undoSlots.push_front(std::move(step));
        dropStepsBehind(maxUndoSteps);
        undoSlots.front().workBefore = workNumber; // with what Undo leaves alone
        noteLastAction();
        undoSlots.front().workAfter = workNumber;
    }
    dropStepsBehind(countStepsWithin(wholeMemory() / 4));
    undoSlots.front().lengthsAfter = listLengths();
    undoSlots.front().shownKeyAfter = theScene.animation.currentKey;
}

// Of the meshes that were changed since the open step had so many notes.
Result<void> checkMeshesChangedSince(size_t noteCount) {
    const auto notes =
        std::span(openStep->notes).subspan(std::min(noteCount, openStep->notes.size()));
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            const auto isChange = [&](const UndoNote& note) {
                return note.object == object.get() && note.kept >= KeptOfObject::mesh;
            };
            if (std::ranges::none_of(notes, isChange)) continue;
            if (const auto fits = checkReach(*object); !fits) return fits;
        }
    return {};
}

Result<void> runWithinMemory(const SceneEdit& edit) {
    try {
        return edit();
    } catch (const std::bad_alloc&) {
        return refused("There is not enough memory for this.");
    }
}

// At another key the objects stand elsewhere, so that begins a new step.
bool canJoinNewest() {
    return !undoSlots.empty() && undoSlots.front().shownKeyAfter == theScene.animation.currentKey;
}

} // namespace

Result<void> UndoableCommand::run(const SceneEdit& edit) const {
    const bool outermost = !openStep;
    if (outermost) {
        // Steps name things by number, and must not be put back over others.
        if (!undoSlots.empty() && undoSlots.front().lengthsAfter != listLengths()) freeUndoSlots();
        takeRemarks(); // of an edit that told nobody, such as a drag
        takePartialRefusal();
        openStep.emplace(UndoSlot{*this});
        openStep->joinsNewest = canJoinNewest() && undoSlots.front().command.serial == serial;
    }
    const size_t notesBefore = openStep->notes.size();
    const SelectionState selection = editor;
    const JournalMark journal = markJournal();

    Result<void> done = runAsJournalEntry([&] { return runWithinMemory(edit); });
    if (done) done = checkMeshesChangedSince(notesBefore);
    if (!done) {
        cutJournal(journal);
        if (openStep->notes.size() > notesBefore) {
            takeBackAndKeepLighting(*openStep, notesBefore);
            restoreSelection(selection);
        }
    }
    if (outermost) closeStep();
    return done;
}

UndoableCommand beginUndoableCommand(std::string label) { return {std::move(label), ++lastSerial}; }

Result<void> runUndoable(std::string label, const SceneEdit& edit) {
    return beginUndoableCommand(std::move(label)).run(edit);
}

void labelOpenStep(std::string label) {
    // A macro line is only a part of what its step is named after.
    if (openStep && !isJournalMuted()) openStep->command.label = std::move(label);
}

Result<void> undoLastCommand() {
    if (undoSlots.empty() || undoSlots.front().lengthsAfter != listLengths()) return notDone();
    UndoSlot step = std::move(undoSlots.front());
    undoSlots.pop_front();
    if (!undoSlots.empty()) undoSlots.front().command.serial = ++lastSerial; // nothing joins it now
    const bool isNewestWork = workNumber == step.workAfter;
    const SceneObject* figure = currentFigure();
    const size_t joints = countJoints(figure);
    const int joint = editor.pickedBoneId;
    goToAnimationKey(step.shownKeyAfter); // the notes count on its places
    takeBackAndKeepLighting(step, 0);
    restoreSelection(step.selection);
    takeBackJournal(step.journal);

    endDrags();
    forgetPicks();
    // Whoever takes back a turn of a joint goes on turning it.
    if (figure && currentFigure() == figure && countJoints(figure) == joints)
        editor.pickedBoneId = joint;
    editor.curveMode = editor.stretchMode = 0;
    editor.vertexUndoCounter = 0;
    editor.paintRequested = true;
    noteLastAction();
    if (isNewestWork) workNumber = step.workBefore;
    return {};
}

void freeUndoSlots() {
    undoSlots.clear();
    if (openStep) openStep.emplace(UndoSlot{openStep->command});
    editor.vertexUndoCounter = 0;
}

bool dropOlderSteps() {
    const int before = undoCount();
    dropStepsBehind(1);
    return undoCount() < before;
}

int undoCount() { return static_cast<int>(undoSlots.size()); }

std::vector<std::string> actionLabels() {
    std::vector<std::string> labels;
    for (const UndoSlot& step : undoSlots) labels.push_back(step.command.label);
    return labels;
}

void joinVertexRun(const SceneObject& object) {
    if (!openStep || !openStep->notes.empty()) return;
    VertexRun& run = openStep->vertexRun = {&object};
    for (const Vertex& vertex : object.vertices) run.selected.push_back(vertex.selectMark != 0);
    if (openStep->joinsNewest) return; // a held button counts once
    if (!canJoinNewest() || undoSlots.front().vertexRun != run ||
        undoSlots.front().command.label != openStep->command.label)
        editor.vertexUndoCounter = 0;
    openStep->joinsNewest = editor.vertexUndoCounter != 0;
    editor.vertexUndoCounter =
        (editor.vertexUndoCounter + 1) % uint32_t(std::max(settings.backupsFrequency, 1));
}

size_t markOpenStep() {
    if (!openStep) return 0;
    openStep->kept.clear(); // what was kept until now leads farther back
    return openStep->notes.size();
}

void takeBackOpenStep(size_t mark) {
    if (!openStep) return;
    takeBackAndKeepLighting(*openStep, mark);
    openStep->kept.clear();
    clampObjectIndexes();
}

bool mustKeepForUndo(const SceneObject& object, KeptOfObject needed) {
    if (!openStep || holds(openStep->kept, object, needed)) return false;
    return !openStep->joinsNewest || !holds(undoSlots.front().kept, object, needed);
}

void noteForUndo(std::function<void()> takeBack, const SceneObject* object, KeptOfObject kept,
                 uint64_t bytes) {
    if (openStep) openStep->add({std::move(takeBack), object, kept, bytes});
}

void noteInNewestStep(std::function<void()> takeBack) {
    UndoSlot* step = openStep ? &*openStep : undoSlots.empty() ? nullptr : &undoSlots.front();
    if (step) step->add({std::move(takeBack), nullptr, KeptOfObject::nothing, 0, false});
}

} // namespace korvane
