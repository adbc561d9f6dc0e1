// The side panels: what their rows show, what their sliders, switches and buttons do, and each
// macro word from a button of a user's panel.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "../must.h"
#include "app/commands.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "macro_lines.h"
#include "modeller.h"
#include "parts.h"
#include "platform/files.h"
#include "player/player.h"
#include "random_scene.h"
#include "scene/scene.h"
#include "scene_state.h"
#include "view/panels/panel_column.h"
#include "view/panels/panel_layout.h"
#include "view/panels/user_panels.h"

namespace korvane {
namespace {

// --- Built-in panels ----------------------------------------------------------------------------

void openSceneWithKeys(int number, Dice& dice) {
    openRandomScene(SceneKind(number % int(SceneKind::count)), dice);
    selectAtRandom(dice);
    if (theScene.animation.keyCount == 0) return;
    applyAnimationKey(dice.between(0, theScene.animation.keyCount));
    for (const auto& object : theScene.worldObjects) // moved, and not yet stored
        object->position.z += float(dice.below(2));
    freeUndoSlots();
}

std::string rowsOf(Panel& panel) {
    std::string text;
    for (int i = 0; i < panel.items.count(); ++i) {
        PanelItem& row = *panel.items.at(i);
        if (row.show) row.show(row);
        if (!isPanelItemEnabled(row, panelModeMask())) text += "(grey) ";
        text += row.name;
        if (row.type == PROP_SLIDER || row.type == PROP_SWITCH)
            text += ": " + std::to_string(row.var);
        if (row.type == PROP_SLIDER)
            text += " of " + std::to_string(row.st1) + " to " + std::to_string(row.st2);
        text += '\n';
    }
    return text;
}

void runPending() {
    if (editor.pendingCommand != noCommand)
        runCommand(std::exchange(editor.pendingCommand, noCommand));
}

void useRow(PanelItem& row, Dice& dice) {
    if (row.show) row.show(row);
    if (row.take) {
        row.var = row.type == PROP_SLIDER ? dice.pick({row.st1, row.st2, (row.st1 + row.st2) / 2})
                                          : !row.var;
        row.take(row.var);
        if (row.letGo) row.letGo();
    } else if (const PanelHandler& button = row.actions[size_t(dice.below(3))].handler;
               button.run) {
        static_cast<void>(button.action ? runUndoable(button.action, button.run) : button.run());
    }
    runPending();
    stopAnimationPlayback();
}

bool doesSomething(const PanelItem& row) {
    return row.take || std::ranges::any_of(row.actions, [](const PanelAction& action) {
               return bool(action.handler.run);
           });
}

void compareRows(Findings& findings, int slice) {
    constexpr int scenes = 10;
    for (int p = 0; p < panelList.count(); ++p) {
        Panel& panel = *panelList.at(p);
        if (panel.userPanel) continue;
        for (int number = slice * scenes; number < (slice + 1) * scenes; ++number) {
            const std::string scene = ", scene " + std::to_string(number);
            if (findings.begin("rows of " + panel.name + scene)) {
                Dice dice = diceFor("panel", number);
                openSceneWithKeys(number, dice);
                findings.text("rows of " + panel.name + scene, rowsOf(panel));
            }
            for (int i = 0; i < panel.items.count(); ++i) {
                PanelItem& row = *panel.items.at(i);
                const std::string name = panel.name + " / " + row.name;
                if (!doesSomething(row) || !findings.begin(name + scene)) continue;
                Dice dice = diceFor(row.name, number);
                openSceneWithKeys(number, dice);
                if (!isPanelItemEnabled(row, panelModeMask())) continue;
                const SceneState before;
                useRow(row, dice);
                before.noteChanges(findings, name + scene);
                if (undoLastCommand()) before.noteChanges(findings, "Undo of " + name + scene);
            }
        }
    }
}

// --- Panels of users ----------------------------------------------------------------------------

// One button for each line.
Panel& loadWordsPanel(const std::vector<std::string>& lines) {
    std::string rows, answers;
    for (size_t i = 0; i < lines.size(); ++i) {
        rows += "add(\"row\",PROP_BUTTON,PANEL_VOID);\n";
        answers += "if (COMMAND==" + std::to_string(i) + ") GenScriptAdd(\"" + lines[i] + "\");\n";
    }
    const std::string script = "void OPEN() {\ninit(\"Words\");\n" + rows +
                               "}\nvoid LOOP() {\nok();\nGenScriptClean();\n" + answers +
                               "GenScriptDo();\n}\n";
    must(writeFile(programFolder() + "/Panels/words.panel", Bytes(script.begin(), script.end())));
    const int before = panelList.count();
    releaseUserPanels();
    static_cast<void>(loadUserPanels());
    for (int i = before; i < panelList.count(); ++i)
        if (panelList.at(i)->name == "Words") return *panelList.at(i);
    std::fputs("the panel of the words was not loaded\n", stderr);
    std::exit(EXIT_FAILURE);
}

// Several are selected; one of them is current and another the second.
void selectSeveral(Dice& dice) {
    const ObjectList& list = theScene.worldObjects;
    editor.multipleSelectionMode = true;
    editor.currentObjectIndex = dice.below(list.size());
    editor.secondObjectIndex = (editor.currentObjectIndex + 1) % int(list.size());
    for (int i = 0; i < int(list.size()); ++i)
        list[size_t(i)]->selected =
            i == editor.currentObjectIndex || i == editor.secondObjectIndex || dice.oneIn(4);
}

void compareUserPanels(Findings& findings, int slice) {
    constexpr int scenes = 2;
    std::vector<std::string> lines = macroLines(findings.inputFolder());
    std::erase_if(lines, [](const std::string& line) { return line.find('"') != line.npos; });
    Panel& panel = loadWordsPanel(lines);
    for (size_t i = 0; i < lines.size(); ++i)
        for (int number = slice * scenes; number < (slice + 1) * scenes; ++number) {
            const std::string where =
                "a user's button for " + lines[i] + ", scene " + std::to_string(number);
            if (!findings.begin(where)) continue;
            Dice dice = diceFor(lines[i], number);
            openRandomScene(dice.oneIn(2) ? SceneKind::shapes : SceneKind::turned, dice);
            selectSeveral(dice);
            const SceneState before;
            editor.mouseButtonState = true;
            runUserPanelItemScript(int(i) << 8, panel);
            endUserPanelPress();
            editor.mouseButtonState = false;
            runPending();
            before.noteChanges(findings, where);
            if (undoLastCommand()) before.noteChanges(findings, "Undo of " + where);
        }
}

} // namespace

void comparePanels(Findings& findings, int slice) {
    RunningModeller modeller;
    compareRows(findings, slice);
    compareUserPanels(findings, slice);
}

} // namespace korvane
