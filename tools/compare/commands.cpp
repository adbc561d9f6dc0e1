// Every command of the table on random scenes, each from a fresh one, and an Undo after it.
#include "app/commands.h"

#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "modeller.h"
#include "random_scene.h"
#include "scene_state.h"

namespace korvane {
namespace {

// Those that end the program, or take the user elsewhere.
bool isLeftOut(CommandId id) { return id == CommandId::exit; }

void startAfresh(SceneKind kind, Dice dice) {
    emptyOpenScene();
    resetEditModes();
    freeUndoSlots();
    replaceJournal("");
    editor.primitiveParams = {};
    generatedObjectParams = {};
    furnish(kind, dice);
}

} // namespace

// As clicks, Tab and the toolbar leave it.
void selectAtRandom(Dice& dice) {
    editor.addedObjectMode = dice.oneIn(4);
    const ObjectList& list = editor.addedObjectMode ? theScene.addedObjects : theScene.worldObjects;
    editor.currentObjectIndex = dice.below(list.size());
    editor.secondObjectIndex = dice.below(list.size());
    editor.currentLightIndex = 0;
    bool* const modes[] = {&editor.multipleSelectionMode, &editor.faceSelectionMode,
                           &editor.vertexSelectionMode,   &editor.lightEditMode,
                           &editor.vegetalEditMode,       &editor.bonesEditMode};
    if (dice.oneIn(2)) *dice.pick(modes) = true;
    for (const auto& object : list) {
        object->selected = editor.multipleSelectionMode && dice.oneIn(2);
        if (editor.faceSelectionMode)
            for (Face& face : object->faces) face.group = dice.oneIn(3);
        if (editor.vertexSelectionMode)
            for (Vertex& vertex : object->vertices) vertex.selectMark = dice.oneIn(3);
    }
    editor.keyStates[VK_SPACE] = dice.oneIn(2);
}

void compareCommands(Findings& findings, int slice) {
    RunningModeller modeller;
    for (const Command& command : allCommands()) {
        if (!command.run || isLeftOut(command.id)) continue;
        const std::string name =
            std::string(command.caption) + " (" + std::to_string(int(command.id)) + ")";
        for (int kind = 0; kind < int(SceneKind::count); ++kind) {
            const std::string where =
                name + ", " + nameOf(SceneKind(kind)) + " scene " + std::to_string(slice);
            findings.begin(where);
            Dice dice = diceFor(std::to_string(int(command.id)), slice * 100 + kind);
            startAfresh(SceneKind(kind), dice);
            selectAtRandom(dice);
            const SceneState before;
            runCommand(command.id);
            before.noteChanges(findings, where);
            if (undoCount() == 0) continue;
            runCommand(CommandId::undo);
            before.noteChanges(findings, where + ", Undo");
        }
    }
}

} // namespace korvane
