// Every command of the table on random scenes, each from a fresh one, and an Undo after it.
#include "app/commands.h"

#include "editing/undo.h"
#include "editor/command_ids.h"
#include "modeller.h"
#include "parts.h"
#include "random_scene.h"
#include "scene_state.h"

namespace korvane {

void compareCommands(Findings& findings, int slice) {
    RunningModeller modeller;
    for (const Command& command : allCommands()) {
        if (!command.run || command.id == CommandId::exit) continue;
        const std::string number = std::to_string(int(command.id));
        for (int kind = 0; kind < int(SceneKind::count); ++kind) {
            const std::string scene =
                std::string(", ") + nameOf(SceneKind(kind)) + " scene " + std::to_string(slice);
            const std::string name = command.caption + (" (" + number + ")");
            if (!findings.begin(name + scene)) continue;
            Dice dice = diceFor(number, slice * int(SceneKind::count) + kind);
            openRandomScene(SceneKind(kind), dice);
            selectAtRandom(dice);
            const SceneState before;
            runCommand(command.id);
            before.noteChanges(findings, name + scene);
            if (undoCount() == 0) continue;
            runCommand(CommandId::undo);
            before.noteChanges(findings, "Undo of " + name + scene);
        }
    }
}

} // namespace korvane
