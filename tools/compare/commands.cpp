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
        const std::string name = command.caption + (" (" + number + ")");
        for (int seed = slice * scenesOfSlice; seed < (slice + 1) * scenesOfSlice; ++seed) {
            const auto kind = SceneKind(seed % int(SceneKind::count));
            const std::string scene =
                std::string(", ") + nameOf(kind) + " scene " + std::to_string(seed);
            if (!findings.begin(name + scene)) continue;
            Dice dice = diceFor(number, seed);
            openRandomScene(kind, dice);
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
