// Series of random commands. Every row of the table that edits the scene and can run takes part.
// Each series has a seed of its own, and always does the same with the same program. With
// KORVANE_RANDOM_SEED=100 they are 100 to 299.
#include "editing/undo.h"

#include <cstdlib>
#include <functional>
#include <random>
#include <utility>

#include "../formats/models/sample_models.h"
#include "app/commands.h"
#include "core/light.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/model_import.h"
#include "editing/settle_scene.h"
#include "editor/command_ids.h"
#include "editor/edit_modes.h"
#include "editor/open_scene.h"
#include "editor/settings.h"
#include "formats/models/model_files.h"
#include "modeller.h"
#include "modelling/primitives.h"
#include "scene/file/scene_file.h"
#include "support/scene_print.h"

namespace korvane {
namespace {

using ScenePrint = std::vector<std::string>;

class RandomEditing : public Modeller {
protected:
    void SetUp() override {
        Modeller::SetUp();
        settings.backupsFrequency = 1; // a step for each move of vertices
        generatedObjectParams = {.number = 4};
        editor.primitiveParams[0] = std::make_unique<Object>(buildTexturedBoxMesh(3, 3, 3));
        for (const Command& command : allCommands())
            if (command.run && command.action && command.id != CommandId::undo)
                commands.push_back(&command);
        user.otherwise = [this](OpenDialog& dialog) {
            const QWidget* shown = QApplication::activeModalWidget();
            const auto* ok = shown ? shown->findChild<QAbstractButton*>("1") : nullptr;
            if (ok && ok->isEnabled() && below(2)) dialog.press(1);
            if (dialog.isOpen()) dialog.cancel();
        };
    }

    void TearDown() override {
        generatedObjectParams = {};
        Modeller::TearDown();
    }

    int below(size_t count) { return int(random() % count); }

    // Until one fails.
    void forEachSeed(unsigned usualCount, const std::function<void(unsigned seed)>& run) {
        const char* const given = std::getenv("KORVANE_RANDOM_SEED");
        const unsigned first = given ? unsigned(std::atoi(given)) : 0;
        const unsigned end = first + (given ? 200 : usualCount);
        for (unsigned seed = first; seed < end && !HasFailure(); ++seed) {
            SCOPED_TRACE("seed " + std::to_string(seed));
            random.seed(seed);
            startAfresh();
            run(seed);
        }
    }

    void startAfresh() {
        emptyOpenScene({.resetTextures = false});
        resetEditModes();
        freeUndoSlots();
        replaceJournal("");
    }

    // Each thing differs from the others, so that a wrong order shows.
    void furnish() {
        for (int i = 0; i < 4; ++i) {
            const Vec3 place{float(i), 0.5f * float(i), 0.25f};
            for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects}) {
                SceneObject& box = **appendToScene(*list, buildTexturedBoxMesh(2, 3, 4));
                box.name = "BOX" + std::to_string(i);
                box.position = place;
                box.rotation = {0, 20 * float(i), 0};
            }
            Light light;
            light.position = place;
            light.attenuation = 1;
            light.range = 7 + float(i);
            ASSERT_TRUE(addLight(light));
            Vegetal plant;
            plant.position = place;
            ASSERT_TRUE(addVegetal(plant));
        }
        theScene.worldObjects[1]->skeleton.emplace().bones.resize(1);
    }

    // As clicks, Tab and the toolbar leave it.
    void selectAtRandom(bool onlyObjects) {
        resetEditModes();
        editor.addedObjectMode = !theScene.addedObjects.empty() && below(4) == 0;
        const size_t count = editedObjects().size();
        editor.currentObjectIndex = count ? below(count) : -1;
        editor.secondObjectIndex = count ? below(count) : -1;
        editor.currentLightIndex = below(4);
        bool* const modes[] = {&editor.multipleSelectionMode, &editor.faceSelectionMode,
                               &editor.vertexSelectionMode,   &editor.lightEditMode,
                               &editor.vegetalEditMode,       &editor.bonesEditMode};
        if (below(2)) *modes[below(onlyObjects ? 3 : 6)] = true;

        for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
            for (const auto& object : *list)
                object->selected = editor.multipleSelectionMode && list == &editedObjects() &&
                                   (object.get() == currentObject() || below(2));
        if (SceneObject* object = currentObject()) {
            if (editor.faceSelectionMode)
                for (Face& face : object->faces) face.group = below(3) == 0;
            if (editor.vertexSelectionMode)
                for (Vertex& vertex : object->vertices) vertex.selectMark = below(3) == 0;
        }
        editor.keyStates[VK_SPACE] = below(2);
    }

    // Commands that change the lists are few in the table, and the ones that undo finds hardest.
    const Command& anyCommand() {
        const CommandId hard[] = {CommandId::deleteSelection, CommandId::createCube,
                                  CommandId::merge,           CommandId::convertToAdded,
                                  CommandId::booleanSub,      CommandId::duplicate};
        const Command* command = findCommand(hard[below(std::size(hard))]);
        return command->run && below(4) == 0 ? *command : *commands[below(commands.size())];
    }

    static bool isTooLarge() {
        size_t faces = 0;
        for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
            for (const auto& object : *list) faces += object->faceCount();
        return faces > 1500;
    }

    std::mt19937 random;
    std::vector<const Command*> commands;
};

TEST_F(RandomEditing, UndoGivesTheSceneBack) {
    forEachSeed(60, [&](unsigned seed) {
        if (seed % 10) furnish();
        std::vector<std::pair<ScenePrint, const char*>> before; // of each step
        const auto undo = [&] {
            runCommand(CommandId::undo);
            ASSERT_EQ(scenePrint(), before.back().first) << "Undo of " << before.back().second;
            before.pop_back();
        };
        for (int i = 0; i < 20; ++i) {
            selectAtRandom(false);
            const Command& command = anyCommand();
            const ScenePrint print = scenePrint();
            runCommand(command.id);
            if (undoCount() > int(before.size())) {
                before.emplace_back(print, command.caption);
            } else if (undoCount() < int(before.size())) {
                before.clear(); // it has emptied the history
            } else if (!before.empty()) {
                ASSERT_EQ(scenePrint(), print) << command.caption << " has left no step";
            }
            if (!before.empty() && (below(6) == 0 || isTooLarge())) {
                selectAtRandom(false);
                ASSERT_NO_FATAL_FAILURE(undo());
            }
        }
        while (!before.empty()) ASSERT_NO_FATAL_FAILURE(undo());
    });
}

TEST_F(RandomEditing, WhatCommandsMakeIsSavedAndOpenedAgain) {
    forEachSeed(40, [&](unsigned) {
        furnish();
        std::string done;
        for (int i = 0; i < 25 && !isTooLarge(); ++i) {
            selectAtRandom(false);
            const Command& command = anyCommand();
            runCommand(command.id);
            done += std::string(command.caption) + ", ";
        }
        const auto saved = encodeSceneFile(theScene, {});
        ASSERT_TRUE(saved) << done << saved.reason();
        auto file = decodeSceneFile(saved->bytes);
        ASSERT_TRUE(file) << done << file.reason();
        EXPECT_EQ(installSceneFile(theScene, *std::move(file))->warnings,
                  std::vector<std::string>())
            << done;
        EXPECT_TRUE(encodeSceneFile(theScene, {})->bytes == saved->bytes) << done;
    });
}

// What a user does to select, with what else changes what a word does.
class RandomReplay : public RandomEditing {
protected:
    void SetUp() override {
        RandomEditing::SetUp();
        ASSERT_TRUE(writeFile(folder + "/box.3ds", sample_models::file3ds()));
        std::erase(commands, findCommand(CommandId::replayJournal));
        std::erase(commands, findCommand(CommandId::createVegetal)); // its line only tells of it
    }

    void select() {
        const size_t count = editedObjects().size();
        switch (count ? below(9) : 8) {
        case 0:
        case 1: // a click
            editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, below(count));
            return recordSelection();
        case 2: return key(Qt::Key_Tab);
        case 3: // a band, or Ctrl+A
            if (editor.multipleSelectionMode)
                for (const auto& object : editedObjects()) object->selected = below(2);
            if (below(2)) recordSelection();
            return;
        case 4:
            if (editor.faceSelectionMode && currentObject())
                for (Face& face : currentObject()->faces) face.group = below(3) == 0;
            if (editor.vertexSelectionMode && currentObject())
                for (Vertex& vertex : currentObject()->vertices) vertex.selectMark = below(3) == 0;
            return recordSelection();
        case 5: return runCommand(CommandId::multipleSelectionMode);
        case 6: return runCommand(CommandId::faceSelectionMode);
        case 7: return runCommand(CommandId::vertexSelectionMode);
        default:
            generatedObjectParams.application = below(3);
            generatedObjectParams.dimensionY = below(9);
            if (below(2)) runCommand(CommandId::addedObjectMode);
        }
    }

    void importBox() {
        auto model = readModelByExtension(folder + "/box.3ds");
        ASSERT_TRUE(model) << model.reason();
        const ModelChoice choice{
            .path = folder + "/box.3ds", .model = *std::move(model), .lines = {0}};
        const ImportOptions options{.mergeIntoOne = below(3) == 0,
                                    .asAdded = below(3) == 0,
                                    .selectObjects = below(2) == 0};
        ASSERT_TRUE(runUndoable("importer", [&]() -> Result<void> {
            const auto done =
                below(3) ? importModelGroups(choice, options) : loadBankObject(0, choice, below(2));
            return done ? Result<void>() : done.refusal();
        }));
    }

    // What has no word is taken back at once.
    void edit() {
        const size_t lines = macroCommands().size();
        const int steps = undoCount();
        const CommandId bank[] = {CommandId::getBank1, CommandId::createFromBank1,
                                  CommandId::replaceByBank1};
        if (below(12) == 0)
            importBox();
        else
            runCommand(below(8) ? anyCommand().id : bank[below(std::size(bank))]);
        const auto lastWordIs = [](const char* word) { return macroCommands().back() == word; };
        const bool hasNoWord = macroCommands().size() == lines || lastWordIs("FLATTEN") ||
                               lastWordIs("ADD VEGETAL") ||
                               // It obeys the tagged faces of them all.
                               (lastWordIs("MAPPER THIS") && editor.multipleSelectionMode);
        if (undoCount() > steps && (hasNoWord || below(6) == 0 || isTooLarge())) do
                runCommand(CommandId::undo);
            while (below(3) == 0);
    }
};

TEST_F(RandomReplay, TheTextOfTheJournalBuildsTheSameSceneAgain) {
    forEachSeed(40, [&](unsigned) {
        editor.primitiveParams = {};
        generatedObjectParams = {.number = 4};
        runCommand(CommandId::createCube);
        runCommand(CommandId::createSphere);
        for (int i = 0; i < 25; ++i) {
            for (int selections = below(4); selections > 0; --selections) select();
            ASSERT_NO_FATAL_FAILURE(edit());
            settleScene(); // as before each picture
        }
        settle();
        const ScenePrint made = scenePrint();
        const std::string text = journalText();
        editor.primitiveParams = {};
        replaceJournal(text);
        for (int replay = 0; replay < 2; ++replay) {
            runCommand(CommandId::replayJournal);
            settle();
            ASSERT_EQ(scenePrint(), made) << text;
        }
    });
}

TEST_F(RandomReplay, CanBeTakenBackWhateverItLeavesOut) {
    forEachSeed(40, [&](unsigned) {
        runCommand(CommandId::createCube);
        runCommand(CommandId::createSphere);
        for (int i = 0; i < 6; ++i) {
            if (below(2)) select();
            runCommand(anyCommand().id); // with or without a word
            settleScene();
        }
        settle();
        const ScenePrint made = scenePrint();
        const std::string text = journalText();
        if (text.empty()) return;
        runCommand(CommandId::replayJournal);
        settle();
        runCommand(CommandId::undo);
        settle();
        ASSERT_EQ(scenePrint(), made) << text;
    });
}

TEST_F(RandomReplay, FindsTheWorldObjectsAgainThatTheUserReturnsTo) {
    const auto work = [&](const std::function<void()>& edit) {
        startAfresh();
        for (const CommandId id :
             {CommandId::createCube, CommandId::createSphere, CommandId::createPrism,
              CommandId::convertToAdded, CommandId::addedObjectMode})
            runCommand(id);
        editor.currentObjectIndex = editor.secondObjectIndex = 0;
        runCommand(CommandId::addedObjectMode);
        edit();
        const ScenePrint made = scenePrint();
        editor.savedWorldCurrentIndex = editor.savedWorldSecondIndex = 1; // of later work
        runCommand(CommandId::replayJournal);
        EXPECT_EQ(scenePrint(), made) << journalText();
    };
    work([] {
        runCommand(CommandId::deleteSelection); // the last one, so the world is edited again
        runCommand(CommandId::duplicate);
    });
    work([&] {
        auto model = readModelByExtension(folder + "/box.3ds");
        ASSERT_TRUE(model) << model.reason();
        const ModelChoice choice{
            .path = folder + "/box.3ds", .model = *std::move(model), .lines = {0}};
        ASSERT_TRUE(runUndoable("importer", [&]() -> Result<void> {
            const auto done =
                importModelGroups(choice, {.mergeIntoOne = true, .selectObjects = true});
            return done ? Result<void>() : done.refusal();
        }));
        theScene.worldObjects[0]->selected = true;
        runCommand(CommandId::deleteSelection);
    });
}

TEST_F(RandomReplay, MovesTheVerticesOfTheObjectThatIsCurrentAfterADelete) {
    startAfresh();
    runCommand(CommandId::createCube);
    currentObject()->vertices[0].selectMark = 1;
    runCommand(CommandId::createSphere);
    for (const CommandId id :
         {CommandId::vertexSelectionMode, CommandId::deleteSelection, CommandId::movePositiveX})
        runCommand(id);
    const ScenePrint made = scenePrint();
    runCommand(CommandId::replayJournal);
    EXPECT_EQ(scenePrint(), made) << journalText();
}

// What was put into the bank stays there, and so do its lines with their modes.
TEST_F(RandomReplay, KnowsTheModesOfLinesThatStayWhenAReplayIsTakenBack) {
    startAfresh();
    for (const CommandId id : {CommandId::createCube, CommandId::replayJournal,
                               CommandId::vertexSelectionMode, CommandId::getBank1, CommandId::undo,
                               CommandId::vertexSelectionMode, CommandId::movePositiveX})
        runCommand(id);
    const ScenePrint made = scenePrint();
    runCommand(CommandId::replayJournal);
    EXPECT_EQ(scenePrint(), made) << journalText();
}

TEST_F(Modeller, TheJournalCanBeEditedAndReplayed) {
    constexpr int memo = 1000;
    runCommand(CommandId::createCube);
    runCommand(CommandId::movePositiveX);
    const ScenePrint made = scenePrint();
    user.expect("Script Edit", [](OpenDialog& dialog) {
        EXPECT_EQ(dialog.text(memo), "ADD CUBE 4.000 4.000 4.000\nTPOSX\n");
        dialog.type(memo, "ADD PRISM 1 2\nTNEGY SPACE\nDELETE\nUNDO");
        dialog.press("Get");
        dialog.cancel();
    });
    runCommand(CommandId::editJournal);
    const auto ambient = theScene.ambientColor = {1, 0, 0, 1};
    runCommand(CommandId::replayJournal);
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(theScene.worldObjects[0]->position, (Vec3{0, 1, 0}));

    runCommand(CommandId::undo);
    EXPECT_EQ(scenePrint(), made);
    EXPECT_EQ(theScene.ambientColor, ambient);
    runCommand(CommandId::undo);
    EXPECT_TRUE(journalText().starts_with("ADD PRISM 1 2\nTNEGY SPACE\n"))
        << "older steps leave the typed lines";
}

TEST_F(Modeller, ATextIsReplayedAsItStandsWhateverIsCurrent) {
    for (int i = 0; i < 2; ++i) runCommand(CommandId::createCube);
    user.expect("Script Edit", [](OpenDialog& dialog) {
        dialog.type(1000, "ADD PRISM 1 2");
        dialog.press("Replay");
    });
    runCommand(CommandId::editJournal);
    settle();
    EXPECT_EQ(journalText(), "ADD PRISM 1 2\n");
    EXPECT_EQ(theScene.worldObjectCount(), 1);
}

TEST_F(Modeller, UndoLeadsBehindAReplay) {
    runCommand(CommandId::createCube);
    runCommand(CommandId::deleteSelection);
    runCommand(CommandId::undo);
    runCommand(CommandId::createSphere);
    const std::string made = journalText();
    const auto add = [] { return addLight({}) ? Result<void>() : notDone(); };
    ASSERT_TRUE(runUndoable("add light", add)); // which has no word
    runCommand(CommandId::replayJournal);
    EXPECT_EQ(theScene.lightCount(), 0);
    runCommand(CommandId::undo);
    EXPECT_EQ(theScene.lightCount(), 1);
    EXPECT_EQ(journalText(), made);
    runCommand(CommandId::undo);
    runCommand(CommandId::undo);
    runCommand(CommandId::replayJournal);
    EXPECT_EQ(theScene.worldObjectCount(), 1) << "what was undone stays away";
}

TEST_F(Modeller, HeldKeysFollowTheMouseInOneStep) {
    runCommand(CommandId::createCube);
    const auto drag = [&](int key) {
        move(windows->viewWindow, 100, 100);
        send(QEvent::KeyPress, key);
        for (int x = 100; x <= 160; x += 3) move(windows->viewWindow, x, 100);
        send(QEvent::KeyRelease, key);
        settle();
    };
    drag(Qt::Key_I);
    drag(Qt::Key_J);
    EXPECT_NEAR(currentObject()->position.z, 3, 1e-4);
    EXPECT_EQ(currentObject()->rotation, (Vec3{0, 3, 0})) << "a slow hand turns too";
    EXPECT_EQ(actionLabels(), (std::vector<std::string>{"rotation", "translation", "add cube"}));
}

} // namespace
} // namespace korvane
