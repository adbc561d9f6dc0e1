#include "app/keyboard.h"

#include "modeller.h"

#include <QTextEdit>

#include "app/commands.h"
#include "app/main_window.h"
#include "core/object_geometry.h"
#include "dialogs/messages.h"
#include "editing/journal.h"
#include "editing/pose_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/typed_key.h"
#include "modelling/primitives.h"
#include "platform/window_widget.h"
#include "scene/scene.h"
#include "support/scene_print.h"

namespace korvane {
namespace {

struct Keyboard : Modeller {
    void SetUp() override {
        Modeller::SetUp();
        for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(appendObject(theScene.worldObjects, buildTexturedBoxMesh(2, 2, 2)));
        settle();
    }

    // Down in their order, the last one held for a while, and up again.
    void press(std::vector<int> keys, int repeats = 0) {
        for (const int code : keys) handleKeys({.id = WM_KEYDOWN, .wParam = code});
        for (int i = 0; i < repeats; ++i) {
            settle();
            handleKeys({.id = WM_KEYDOWN, .wParam = keys.back(), .repeated = true});
        }
        settle();
        for (const int code : keys) handleKeys({.id = WM_KEYUP, .wParam = code});
    }

    void slide(int fromX, int toX, int moves) {
        for (int i = 1; i <= moves; ++i)
            move(windows->viewWindow, fromX + (toX - fromX) * i / moves, 300);
    }

    static std::vector<Vec3> allPoints() {
        std::vector<Vec3> points;
        for (const auto& object : theScene.worldObjects)
            for (const Vertex& vertex : object->vertices)
                points.push_back(transformPointMatrix4(vertex.localPosition,
                                                       composePlacement(*object).positions));
        return points;
    }
};

TEST_F(Keyboard, AHeldTransformEndsAlikeAtAnyRate) {
    theScene.worldObjects[1]->position = {0, 9, 1};
    theScene.worldObjects[2]->position = {0, 2, 7};
    editor.currentObjectIndex = 0;
    press({VK_TAB});
    for (const int vertex : {0, 1, 2}) theScene.worldObjects[1]->vertices[vertex].selectMark = 1;
    for (const auto& object : theScene.worldObjects) object->selected = true;
    const std::pair<std::string, int> drags[] = {
        {"U", 450}, {"H", 450}, {"HJ", 450}, {"V", 450}, {"N", 10}};
    for (const int mode : {0, 1, 2})
        for (const auto& [letters, endX] : drags) {
            SCOPED_TRACE(letters + " in mode " + std::to_string(mode));
            editor.multipleSelectionMode = mode == 1;
            editor.vertexSelectionMode = mode == 2;
            std::vector<std::vector<Vec3>> results;
            for (const int moves : {2, 50}) {
                move(windows->viewWindow, 200, 300);
                for (const char letter : letters) send(QEvent::KeyPress, letter);
                slide(200, endX, moves);
                for (const char letter : letters) send(QEvent::KeyRelease, letter);
                settle();
                results.push_back(allPoints());
                ASSERT_TRUE(undoLastCommand());
                EXPECT_EQ(undoCount(), 0);
            }
            float farthest = 0;
            for (size_t i = 0; i < results[0].size(); ++i)
                farthest = std::max(farthest, lengthVec3(results[0][i] - results[1][i]));
            EXPECT_LT(farthest, 0.002f);
        }
}

TEST_F(Keyboard, AnInterruptedDragMovesNothingMore) {
    user.otherwise = &OpenDialog::cancel;
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"Undo", [] { runCommand(CommandId::undo); }},
        {"Tab", [&] { key(Qt::Key_Tab); }},
        {"dialog", [] { showMessageDialog("Meanwhile"); }},
        {"focus", [] { mainWindowProc({.id = WM_ACTIVATE}); }},
        {"Delete", [&] { key(Qt::Key_Delete); }},
    };
    for (const auto& [what, interrupt] : interruptions)
        for (const bool freeRotation : {false, true}) {
            editor.currentObjectIndex = 0;
            settle();
            move(windows->viewWindow, 50, 300);
            freeRotation ? runCommand(CommandId::freeRotation) : send(QEvent::KeyPress, Qt::Key_Y);
            const std::vector<Vec3> atFirst = allPoints();
            slide(50, 150, 3);
            EXPECT_NE(allPoints(), atFirst) << what;
            interrupt();
            const std::vector<Vec3> interrupted = allPoints();
            slide(150, 250, 3);
            EXPECT_EQ(allPoints(), interrupted) << what;
            send(QEvent::KeyRelease, Qt::Key_Y);
        }
}

// H with Page Down goes through the poses of a figure, and tilted it when the hand moved.
TEST_F(Keyboard, AKeyThatIsHeldForAnotherOneTurnsNothing) {
    editor.currentObjectIndex = 0;
    const auto holdAndSlide = [&](bool withPageDown) {
        move(windows->viewWindow, 50, 300);
        send(QEvent::KeyPress, Qt::Key_H);
        if (withPageDown) key(Qt::Key_PageDown);
        slide(50, 150, 3);
        send(QEvent::KeyRelease, Qt::Key_H);
        settle();
        return theScene.worldObjects[0]->rotation.x;
    };
    EXPECT_EQ(holdAndSlide(true), 0);
    EXPECT_EQ(holdAndSlide(false), 5);
}

TEST_F(Keyboard, AKeySaysWhenItTakesMoreThanTheModeIsAbout) {
    editor.currentObjectIndex = 0;
    editor.lightSetMode = true;
    move(windows->viewWindow, 50, 300);
    key(Qt::Key_U);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "no lamp", editor.viewMessageText);
    editor.lightSetMode = false;
    editor.faceSelectionMode = true;
    theScene.worldObjects[0]->faces[0].group = 1;
    key(Qt::Key_Delete);
    EXPECT_EQ(theScene.worldObjectCount(), 2);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "\"Delete Faces\"", editor.viewMessageText);
}

TEST_F(Keyboard, AKeyThatALostFocusLetsGoDeletesNothing) {
    editor.currentObjectIndex = 0;
    send(QEvent::KeyPress, Qt::Key_Delete);
    QEvent lost(QEvent::WindowDeactivate);
    for (QWidget* window : QApplication::topLevelWidgets())
        QCoreApplication::sendEvent(window, &lost);
    settle();
    EXPECT_EQ(theScene.worldObjectCount(), 3);
}

TEST_F(Keyboard, TheRecorderRepeatsEachCommandOfKeysAndPanelsOnce) {
    editor.currentObjectIndex = 0;
    key(Qt::Key_S);
    send(QEvent::KeyPress, Qt::Key_Control);
    for (int i = 0; i < 2; ++i) { // faster than the program takes them
        send(QEvent::KeyPress, Qt::Key_3);
        send(QEvent::KeyRelease, Qt::Key_3);
    }
    send(QEvent::KeyRelease, Qt::Key_Control);
    settle();
    postCommand(CommandId::createCube);
    settle();
    key(Qt::Key_S);
    ASSERT_EQ(theScene.worldObjectCount(), 6);
    key(Qt::Key_M);
    EXPECT_EQ(theScene.worldObjectCount(), 9);
}

TEST_F(Keyboard, AHeldKeyTogglesOnceButStepsOnAndOn) {
    press({'S'}, 3);
    EXPECT_TRUE(editor.macroRecording);
    press({VK_F1 + 3}, 1);
    EXPECT_TRUE(editor.actionListShown);
    press({'B', VK_NEXT}, 3);
    EXPECT_EQ(editor.brushRadius, 20);
    EXPECT_EQ(editor.cameraPanOffset, Vec3{}) << "the key was used up";
}

TEST_F(Keyboard, APressOfUndoTakesBackOneStep) {
    editor.currentObjectIndex = 0;
    for (int i = 0; i < 5; ++i) runCommand(CommandId::movePositiveX);
    press({VK_CONTROL, 'Z'}, 10);
    EXPECT_EQ(undoCount(), 4);
    for (int i = 0; i < 3; ++i) press({VK_CONTROL, 'Z'});
    EXPECT_EQ(editor.viewMessageText, "UNDO: translation x positive");
    press({VK_CONTROL, 'Z'});
    EXPECT_NE(editor.viewMessageText.find("no older step"), std::string::npos);
}

bool isCommandKey(int letter) {
    return std::ranges::any_of(allCommands(), [=](const Command& command) {
        return command.key.key == letter && command.key.held == VK_CONTROL;
    });
}

TEST_F(Keyboard, CtrlWithAnyOtherLetterDoesNothing) {
    editor.currentObjectIndex = 0;
    runCommand(CommandId::movePositiveX);
    for (const CommandId mode :
         {CommandId::undo, CommandId::faceSelectionMode, CommandId::mappingMode}) {
        if (mode != CommandId::undo) runCommand(mode);
        for (Face& face : theScene.worldObjects[0]->faces) face.group = 1;
        const std::vector<std::string> before = scenePrint();
        for (int letter = 'A'; letter <= 'Z'; ++letter)
            for (const bool shift : {false, true}) {
                if ((letter == 'S' || isCommandKey(letter)) && !shift) continue;
                move(windows->viewWindow, 100, 300);
                for (const int code : {int(VK_CONTROL), int(VK_SHIFT), letter})
                    if (code != VK_SHIFT || shift) handleKeys({.id = WM_KEYDOWN, .wParam = code});
                slide(100, 300, 3);
                settle();
                for (const int code : {letter, int(VK_SHIFT), int(VK_CONTROL)})
                    handleKeys({.id = WM_KEYUP, .wParam = code});
                ASSERT_EQ(scenePrint(), before) << char(letter) << shift;
                ASSERT_EQ(undoCount(), 1) << char(letter) << shift;
                ASSERT_FALSE(editor.macroRecording);
            }
    }
}

TEST_F(Keyboard, CtrlSSaysThatItRecords) {
    press({VK_CONTROL, 'S'});
    EXPECT_TRUE(editor.macroRecording);
    EXPECT_NE(editor.viewMessageText.find("does not save"), std::string::npos);
    press({VK_DOWN});
    press({VK_CONTROL, 'S'});
    EXPECT_FALSE(editor.macroRecording);
    press({'M'});
    EXPECT_FALSE(editor.keyStates[VK_CONTROL]) << "the replay lets all keys go";
}

TEST_F(Keyboard, WhatChangesNothingLeavesNoStepAndSaysWhy) {
    theScene.worldObjects[1]->position = {50, 0, 0};
    std::vector<Vertex>& corners = theScene.worldObjects[0]->vertices;
    corners.front().selectMark = corners.back().selectMark = 1; // of two sides
    const struct {
        CommandId command;
        int current, second;
        bool several;
        bool isDialog; // else the reason stands over the view
        const char* reason;
    } cases[] = {
        {CommandId::extrudeFaces, 0, 0, false, false,
         "There is nothing to do with your selection.\nFirst select faces"},
        {CommandId::booleanAdd, 0, 1, false, true, "nothing to do"},
        {CommandId::booleanSub, 0, 1, false, true, "nothing to do"},
        {CommandId::booleanAdd, 0, 0, false, true, "This takes two world objects"},
        {CommandId::splitEdges, 0, 0, false, true, "The selected vertices share no edge."},
        {CommandId::deleteSelection, 0, 0, true, false, "No object is selected."},
        {CommandId::movePositiveX, -1, -1, false, false, "There is no current object."},
        {CommandId::createFromBank3, 0, 0, false, false, "That place of the bank is empty."},
    };
    for (const auto& [command, current, second, several, isDialog, reason] : cases) {
        editor.currentObjectIndex = current;
        editor.secondObjectIndex = second;
        editor.multipleSelectionMode = several;
        editor.viewMessageText.clear();
        if (isDialog) user.expectMessage(reason);
        const std::vector<std::string> before = scenePrint();
        runCommand(command);
        EXPECT_EQ(scenePrint(), before) << int(command);
        EXPECT_EQ(undoCount(), 0) << int(command);
        EXPECT_EQ(macroCommands(), std::vector<std::string>()) << int(command);
        EXPECT_TRUE(editor.viewMessageText.starts_with(isDialog ? "" : reason)) << int(command);
        EXPECT_EQ(editor.viewMessageText.empty(), isDialog) << int(command);
    }

    runCommand(CommandId::selectAllWorld);
    editor.keyStates[VK_SPACE] = true;
    runCommand(CommandId::shrinkX);
    EXPECT_EQ(editor.viewMessageText, "The object is too small for this step.");
}

TEST_F(Keyboard, AWalkOverThePosesOfAFigureIsOneStepAndSaysWhatItLoses) {
    editor.currentObjectIndex = 0;
    runCommand(CommandId::newBiped);
    press({'H', VK_NEXT});
    EXPECT_EQ(editor.viewMessageText, "KEY 1");
    editor.pickedBoneId = 2;
    ASSERT_TRUE(runUndoable("pose bone", [] { return turnPickedBone({10, 0, 0}); }));
    const int steps = undoCount();
    press({'H', VK_NEXT}, 2);
    EXPECT_EQ(editor.currentBoneKey, 4);
    EXPECT_TRUE(editor.viewMessageText.starts_with("The pose was not stored"));
    EXPECT_EQ(undoCount(), steps + 1);
    runCommand(CommandId::undo);
    EXPECT_EQ(editor.currentBoneKey, 1);
    EXPECT_EQ(currentObject()->skeleton->bones[2].eulerRotation.x, 10);
}

TEST_F(Keyboard, EachFigureThatIsLookedThroughIsAStepOfItsOwn) {
    runCommand(CommandId::createCube);
    for (const int figure : {0, 1}) {
        editor.currentObjectIndex = figure;
        runCommand(CommandId::newBiped);
        editor.pickedBoneId = 2;
        ASSERT_TRUE(runUndoable("pose bone", [] { return turnPickedBone({10, 0, 0}); }));
    }
    const auto pose = [](int figure) {
        return theScene.worldObjects[figure]->skeleton->bones[2].eulerRotation.x;
    };
    for (const int figure : {0, 1}) {
        editor.currentObjectIndex = figure;
        press({'H', VK_NEXT});
    }
    runCommand(CommandId::undo);
    EXPECT_EQ(editor.currentObjectIndex, 1) << "\"Set\" is to store the pose that was told";
    EXPECT_EQ(pose(0), 0);
    EXPECT_EQ(pose(1), 10);
}

TEST_F(Keyboard, TheMappingEditorHasItsLettersBeforeTheRecorder) {
    press({'S'});
    press({VK_CONTROL, VK_DOWN});
    press({'S'});
    ASSERT_EQ(editor.currentObjectIndex, 1);
    Object& box = *theScene.worldObjects[1];
    box.faces[0].group = 1;
    runCommand(CommandId::mappingMode);
    for (const int letter : {'S', 'D', 'M'}) press({letter}, 1);
    EXPECT_EQ(box.corner(box.faces[0], 0).uv, box.corner(box.faces[0], 2).uv);
    EXPECT_FALSE(editor.macroRecording);
    EXPECT_EQ(editor.currentObjectIndex, 1);

    runCommand(CommandId::mappingMode);
    press({'M'}, 2);
    EXPECT_EQ(editor.currentObjectIndex, 2) << "the recording is still there";
}

// Who mends them needs the lines and the script side by side.
TEST_F(Keyboard, F6LeavesAScriptWithErrorsOpenUntilTheyAreKnown) {
    const auto isShownAfterF6 = [&] {
        press({VK_F1 + 5});
        settle();
        return editor.scriptWindowShown;
    };
    const auto listed = [] {
        const auto* report = widgetOf(windows->mainWindow).findChild<QTextEdit*>();
        return report->isVisible() ? report->toPlainText().toStdString() : "";
    };
    EXPECT_TRUE(isShownAfterF6());
    EXPECT_EQ(listed(), "");
    EXPECT_FALSE(isShownAfterF6()) << "it has no errors";

    EXPECT_TRUE(isShownAfterF6());
    theScene.sceneScript = "void LOOP() {\nfirst=1;\nsecond=1;\n}";
    EXPECT_TRUE(isShownAfterF6());
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "In line 2, \"first\"", listed());
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "In line 3, \"second\"", listed());
    EXPECT_FALSE(isShownAfterF6()) << "the user wants to close it all the same";
    EXPECT_EQ(listed(), "");
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "In line 2", editor.lastingMessage);
}

TEST_F(Keyboard, NoMeshChangesUnderAPlay) {
    editor.currentObjectIndex = 0;
    const std::vector<Vec3> before = allPoints();
    press({VK_F1 + 2});
    for (const CommandId id : {CommandId::packPreprocessing, CommandId::paintingMode}) {
        user.expectMessage("when animation is playing");
        runCommand(id);
    }
    press({VK_F1 + 2});
    EXPECT_EQ(allPoints(), before);
}

TEST(TypedKey, GivesScriptsTheirCharacters) {
    const struct {
        int key;
        bool shift;
        std::optional<int> character;
    } presses[] = {
        {'A', false, 'a'},       {'A', true, 'A'},        {'2', false, '2'},
        {'2', true, -23},        {'8', true, {}},         {VK_NUMPAD0 + 1, true, '1'},
        {VK_DECIMAL, true, ';'}, {VK_F1, false, {}},      {VK_LEFT, false, {}},
        {VK_SPACE, false, ' '},  {VK_CAPITAL, false, {}}, {'A', false, 'A'},
    };
    TypedKey typed;
    for (const auto& [key, shift, character] : presses) {
        typed.press(key, shift);
        EXPECT_EQ(typed.take(), character) << key;
    }
}

// In a slow scene two are typed within one picture. What was pressed while no script asked must not
// appear in the name, nor may a held key go on after it was let go.
TEST(TypedKey, ANameIsHeardWholeAndNothingElse) {
    TypedKey typed;
    std::string heard;
    const auto ask = [&] {
        if (const auto key = typed.take()) heard += char(*key);
        typed.endPicture();
    };
    for (const int key : std::vector<int>{'W', 'A', VK_LEFT, 'S', 'D'}) typed.press(key, false);
    for (int picture = 0; picture < 3; ++picture) ask();
    EXPECT_EQ(heard, "d");

    for (const int key : std::vector<int>{'A', 'N', VK_SHIFT, 'N'}) typed.press(key, false);
    ask();
    typed.press('E', false);
    for (int repeat = 0; repeat < 9; ++repeat) typed.press('E', false, true);
    for (int picture = 0; picture < 9; ++picture) ask();
    EXPECT_EQ(heard, "danne");
}

} // namespace
} // namespace korvane
