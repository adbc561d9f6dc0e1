#include "editing/undo.h"

#include <new>

#include "core/mesh_limits.h"
#include "editing/edit_objects.h"
#include "editing/macro_language.h"
#include "editing/replay.h"
#include "editing/transform_commands.h"
#include "editing_test.h"
#include "editor/settings.h"
#include "editor/work_number.h"
#include "modelling/primitives.h"
#include "platform/heap.h"
#include "support/scene_print.h"

namespace korvane {
namespace {

using Lines = std::vector<std::string>;

struct Editing : EditingTest {
    static void run(const Lines& lines) {
        for (const std::string& line : lines) static_cast<void>(executeMacroLine(line));
    }

    // Named A, B, C and so on.
    static void addBoxes(ObjectList& list, const std::vector<float>& xs) {
        for (const float x : xs) {
            SceneObject& box = **appendToScene(list, buildTexturedBoxMesh(2, 2, 2));
            box.name = std::string(1, char('A' + list.size() - 1));
            box.position.x = x;
        }
    }

    static std::string names(const ObjectList& list) {
        std::string all;
        for (const auto& object : list) all += object->name;
        return all;
    }
};

TEST_F(Editing, TheHistoryKeepsTheNewestSteps) {
    run({"ADD CUBE 1 1 1"});
    for (int i = 0; i < 40; ++i) run({"TNEGX SPACE"});
    while (undoLastCommand()) {
    }
    EXPECT_EQ(currentObject()->position.x, 40 - maxUndoSteps);
}

TEST_F(Editing, DetailedObjectsLeaveRoomForTheWork) {
    Object mesh;
    mesh.vertices.resize(300'000);
    const uint64_t bytes = memoryOfMesh(mesh);
    ASSERT_TRUE(appendToScene(theScene.worldObjects, std::move(mesh)));
    editor.currentObjectIndex = 0;
    const MemoryCeiling ceiling(800 << 20);
    constexpr int edits = 20;
    for (int i = 0; i < edits; ++i)
        ASSERT_TRUE(runUndoable("edit", [] {
            changeMesh(*currentObject()).vertices[0].localPosition.x += 1;
            return Result<void>();
        }));
    EXPECT_LE(undoCount() * bytes, wholeMemory() / 4);
    EXPECT_TRUE(dropOlderSteps());
    ASSERT_TRUE(undoLastCommand());
    EXPECT_EQ(currentObject()->vertices[0].localPosition.x, edits - 1);
    EXPECT_FALSE(undoLastCommand());
}

TEST_F(Editing, ARefusedEditLeavesNothingBehind) {
    addBoxes(theScene.worldObjects, {0, 1, 2});
    editor.currentObjectIndex = 0;
    const Lines before = scenePrint();
    for (const bool endsMemory : {false, true}) {
        EXPECT_FALSE(runUndoable("half done", [&] {
            changePlacement(*currentObject()).position.y = 5;
            removeFromScene(*currentObject());
            makeCurrent(**appendToScene(theScene.addedObjects, Object()));
            recordMacroText("MERGE");
            if (endsMemory) throw std::bad_alloc();
            return Result<void>(refused("no"));
        }));
        EXPECT_EQ(scenePrint(), before);
        EXPECT_EQ(currentObject()->name, "A");
        EXPECT_EQ(undoCount(), 0);
        EXPECT_EQ(journalText(), "");
    }
}

TEST_F(Editing, NoEditPutsACornerWhereAFileKeepsNone) {
    addBoxes(theScene.worldObjects, {0, 3e9f});
    editor.currentObjectIndex = 0;
    editor.secondObjectIndex = 1;
    const Lines before = scenePrint();
    EXPECT_NE(
        runUndoable("align", [] { return alignSecondObject(0, AlignedEnd::minimum); }).reason(),
        "");
    EXPECT_EQ(scenePrint(), before);
}

TEST_F(Editing, AStepIsNotPutBackOverOtherObjects) {
    run({"ADD CUBE 1 1 1", "TPOSX"});
    emptyOpenScene();
    EXPECT_FALSE(undoLastCommand());
}

TEST_F(Editing, ARunOfVertexMovesSharesSteps) {
    settings.backupsFrequency = 4;
    run({"ADD CUBE 1 1 1", "ADD CUBE 2 2 2", "VERTICES SELECT", "TAG 0 1"});
    const Lines before = scenePrint();
    run(Lines(6, "TPOSX"));
    EXPECT_EQ(undoCount(), 2 + 2);
    ASSERT_TRUE(undoLastCommand());
    run({"TPOSX", "TAG 2", "TPOSX", "SELECTED 0", "TAG 2", "TPOSX"});
    for (int drags = 0; drags < 2; ++drags) {
        TransformAnchors anchors;
        const UndoableCommand drag = beginUndoableCommand("drag");
        for (int moves = 0; moves < 5; ++moves)
            ASSERT_TRUE(drag.run([&] {
                return transformSelection(Transform::move, {1, 0, 0}, anchors);
            }));
    }
    EXPECT_EQ(undoCount(), 2 + 6) << "after an Undo, and for other vertices, a run begins anew";
    for (int i = 0; i < 6; ++i) ASSERT_TRUE(undoLastCommand());
    EXPECT_EQ(scenePrint(), before);
    settings = {};
}

// Whoever looks through the frames of a figure comes back to the same step all the time.
TEST_F(Editing, WhatFollowsAnUndoIsAStepOfItsOwn) {
    run({"ADD CUBE 1 1 1"});
    const UndoableCommand browsing = beginUndoableCommand("frames");
    const auto look = [&] { return browsing.run([] { return executeMacroLine("TPOSX SPACE"); }); };
    ASSERT_TRUE(look());
    const int saved = workNumber;
    run({"TPOSY SPACE"});
    ASSERT_TRUE(undoLastCommand());
    ASSERT_EQ(workNumber, saved);
    ASSERT_TRUE(look());
    EXPECT_NE(workNumber, saved) << "it would be lost unasked";
    ASSERT_TRUE(undoLastCommand());
    EXPECT_EQ(currentObject()->position.x, -1);
}

TEST_F(Editing, DeleteChoosesTheNextCurrentObject) {
    const struct {
        bool added;
        std::vector<float> xs;
        Lines select;
        const char *left, *current;
    } cases[] = {
        {false, {0, 1, 2}, {"SELECTED 0"}, "CB", "C"},
        {false, {0, 1, 2}, {"SELECTED 2"}, "AB", "B"},
        {true, {0, 1, 5}, {"SELECTED 2"}, "AB", "B"},
        {true, {0, 5, 1}, {"SELECTED 0"}, "CB", "C"},
        {false, {0, 1, 2, 3}, {"TOGGLE SELECTION", "SELECTED 3", "SELECTED 0"}, "CB", "C"},
    };
    for (const auto& [added, xs, select, left, current] : cases) {
        emptyOpenScene();
        editor.addedObjectMode = added;
        addBoxes(editedObjects(), xs);
        run(select);
        run({"DELETE"});
        EXPECT_EQ(names(editedObjects()), left);
        EXPECT_EQ(currentObject()->name, current) << left;
        EXPECT_FALSE(editor.multipleSelectionMode);
    }
}

// Journals name objects by the numbers that they get here.
TEST_F(Editing, ManyObjectsGoAsIfOneByOneAndComeBackInOrder) {
    constexpr size_t count = 6;
    addBoxes(theScene.worldObjects, std::vector<float>(count));
    for (unsigned chosen = 1; chosen < 1 << count; ++chosen) {
        editor.multipleSelectionMode = true;
        for (size_t i = 0; i < count; ++i) theScene.worldObjects[i]->selected = chosen >> i & 1;
        std::string left = "ABCDEF";
        for (size_t i = 0; i < left.size(); ++i)
            for (; i < left.size() && chosen >> (left[i] - 'A') & 1; left.pop_back())
                left[i] = left.back();

        run({"DELETE"});
        EXPECT_EQ(names(theScene.worldObjects), left) << chosen;
        ASSERT_TRUE(undoLastCommand());
        ASSERT_EQ(names(theScene.worldObjects), "ABCDEF") << chosen;
    }
}

TEST_F(Editing, AnObjectThatTurnsWhileLightsAreEditedHasItsLine) {
    addBoxes(theScene.worldObjects, {0});
    editor.currentObjectIndex = 0;
    editor.currentLightIndex = *addLight({.position = {}, .colour = {}, .attenuation = 1});
    editor.lightEditMode = true;
    ASSERT_TRUE(stepSelection({Transform::turn, 1, 1}));
    ASSERT_TRUE(stepSelection({Transform::move, 1, 1})); // of the light
    EXPECT_EQ(journalText(), "SELECTED 0\nRPOSY\n");
}

TEST_F(Editing, ThePlantToPoseFollowsItsNumber) {
    for (int i = 0; i < 3; ++i) ASSERT_TRUE(addVegetal({}));
    editor.vegetalEditMode = true;
    editor.poseVegetalIndex = 2;
    run({"SELECTED 0", "DELETE"});
    EXPECT_EQ(editor.poseVegetalIndex, 0);
    ASSERT_TRUE(undoLastCommand());
    EXPECT_EQ(editor.poseVegetalIndex, 2);
    run({"SELECTED 2", "DELETE"});
    EXPECT_EQ(editor.poseVegetalIndex, -1);
}

TEST_F(Editing, BadMacroLinesDoNothing) {
    run({"ADD CUBE 1 1 1"});
    const Lines before = scenePrint();
    for (const char* line :
         {"", "   ", "delete", "ROT  X 90", "ROT X", "ROT X ninety", "ADD CUBE 1 1",
          "ADD CUBE 1 0 1", "ADD CUBE 1 1 1e30", "ADD SPHERE nan 8", "ADD SPHERE 1 2000000000",
          "ADD OBJ2", "SCALE MUL 0", "SCALE MUL 1e38", "SELECTED 99999", "CENTERED", "UNDO",
          "(("}) {
        static_cast<void>(executeMacroLine(line));
        EXPECT_EQ(scenePrint(), before) << line;
        EXPECT_EQ(editor.currentObjectIndex, 0) << line;
    }
    EXPECT_EQ(undoCount(), 1);
}

TEST(MacroLanguage, SplitsAtBlanksOutsideParentheses) {
    EXPECT_EQ(tokenizeCommandLine("\tLOADBANK (2) OPEN (my (old) models/a.3ds)\r\n"),
              (Lines{"LOADBANK", "(2)", "OPEN", "(my (old) models/a.3ds)"}));
}

TEST(MacroLanguage, UndoTakesTheLineBeforeItAlong) {
    for (const auto& [given, kept] : std::vector<std::pair<Lines, Lines>>{
             {{"TPOSX SPACE\r", "UNDO\r", "DELETE"}, {"DELETE"}},
             {{"FACES DEL", "UNDO", "UNDO"}, {"UNDO"}},
             {{"ROT X 90", "MERGE", "UNDO", "UNDO"}, {"ROT X 90", "UNDO"}},
             {{"ADD CUBE 1 1 1", "UNDO"}, {"ADD CUBE 1 1 1", "UNDO"}},
             {{"LINEARMESH", "UNDO"}, {"LINEARMESH", "UNDO"}}})
        EXPECT_EQ(removeUndoneMacroPairs(given), kept);
}

TEST(MacroLanguage, NumbersReadBackAsTheyWere) {
    EXPECT_EQ(macroNumber(0.5f), "0.500");
    for (const float number : {4 / 3.0f, -1e-7f, 3e38f})
        EXPECT_EQ(std::stof(macroNumber(number)), number);
}

} // namespace
} // namespace korvane
