// What becomes of work that nobody has saved, however the program ends.
#include "modeller.h"

#include <csignal>
#include <fstream>

#include "app/backup.h"
#include "app/commands.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "app/script_editor.h"
#include "editing/derived_objects.h"
#include "editing/key_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/playback.h"
#include "editor/scene_path.h"
#include "platform/shared_files.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "script/script.h"

namespace korvane {
namespace {

struct UnsavedWorkLeft : Modeller {
    void SetUp() override {
        pauseBeforeBackup = std::chrono::milliseconds(1);
        Modeller::SetUp();
    }
    void TearDown() override {
        Modeller::TearDown();
        pauseBeforeBackup = std::chrono::seconds(3);
    }

    std::vector<std::string> backups() { return listFiles(folder + "/bak", "*.hov"); }

    // The main loop wakes by itself.
    void waitForBackup() {
        while (backups().empty()) runLoopTurn(std::chrono::seconds(1));
    }

    // Until the program ends by itself, then the next start, whose question is answered.
    void endAndOpenWhatIsLeft() {
        runMainLoop();
        endModeller();
        answerToUnsavedWork = "Open it";
        start();
    }

    static void type(const char* text) {
        for (QWidget* widget : QApplication::allWidgets())
            if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) edit->insertPlainText(text);
    }
};

TEST_F(UnsavedWorkLeft, TypingIsBackedUpAfterAPause) {
    ASSERT_TRUE(toggleScriptWindow());
    settle();
    type("int typed;");
    waitForBackup();
    openFile(folder + "/bak/" + backups()[0]);
    EXPECT_NE(theScene.sceneScript.find("int typed;"), std::string::npos);
}

// No file and no backup can hold it. All else is kept before the question, for nobody may be there
// to answer.
TEST_F(UnsavedWorkLeft, AScriptThatIsTooLongIsNotGivenUpUnasked) {
    runCommand(CommandId::createCube);
    theScene.textureSlots[0].opacity = 40;
    ASSERT_TRUE(toggleScriptWindow());
    settle();
    type(std::string(maxSceneScriptLength, '/').c_str());
    for (const bool isGivenUp : {false, true}) {
        user.expect("Attention", [&](OpenDialog& dialog) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "a scene holds", dialog.allText());
            EXPECT_EQ(readSceneFile(folder + "/bak/" + backups().at(0))->textureSlots[0].opacity,
                      40);
            dialog.press(isGivenUp ? "Go on" : "Keep the scene");
        });
        EXPECT_EQ(keepUnsavedWork(), isGivenUp);
    }
}

TEST_F(UnsavedWorkLeft, ACommentIsBackedUpWhileItIsTyped) {
    const auto commentOfBackup = [&] {
        const auto file = readSceneFile(folder + "/bak/" + backups().at(0));
        return file ? file->comment : file.reason();
    };
    user.expect("Add comment to your work", [&](OpenDialog& dialog) {
        type("a long story");
        dialog.waitUntil([&] { return !backups().empty(); });
        dialog.waitUntil([&] { return commentOfBackup() == "a long story"; });
        dialog.press("Forget");
    });
    runCommand(CommandId::editComment);
    EXPECT_EQ(theScene.sceneComment, "");
}

// Undo leaves them alone, but the file keeps them.
TEST_F(UnsavedWorkLeft, ASettingOfTheSceneIsWork) {
    const auto inSettings = [&](const char* box) {
        return [this, box] {
            user.expect("Directories & Other Stuffs Configuration", [box](OpenDialog& dialog) {
                if (box) dialog.press(box);
                dialog.press("OK");
            });
            runCommand(CommandId::settings);
        };
    };
    const struct {
        const char* what;
        std::function<void()> change;
        bool isWork = true;
    } cases[] = {
        {"glow", [&] { key(Qt::Key_G); }},
        {"displacement mapping", [] { runCommand(CommandId::toggleDisplacementMapping); }},
        {"day light", [] { runCommand(CommandId::setDayLightVector); }},
        {"tree shadows", inSettings("Only leaves")},
        {"precision", inSettings("High Precision")},
        {"a look at the settings", inSettings(nullptr), false},
    };
    for (const auto& [what, change, isWork] : cases) {
        change();
        ASSERT_TRUE(keepUnsavedWork());
        EXPECT_EQ(!backups().empty(), isWork) << what;
        for (const std::string& name : backups()) std::filesystem::remove(folder + "/bak/" + name);
    }
}

// A setting stays, for Undo leaves it alone.
TEST_F(UnsavedWorkLeft, WhatWasTakenBackIsNoWork) {
    runCommand(CommandId::createCube);
    ASSERT_TRUE(saveOpenScene(folder + "/modelisation/house.hov", {}));
    for (const bool withSetting : {false, true})
        for (const bool isBackedUp : {false, true}) {
            runCommand(CommandId::createCylinder);
            runCommand(CommandId::invertNormals);
            if (isBackedUp) waitForBackup();
            if (withSetting) key(Qt::Key_G);
            for (int steps = 0; steps < 2; ++steps) runCommand(CommandId::undo);
            if (isBackedUp) settle();
            endModeller();
            EXPECT_EQ(findUnsavedWork().has_value(), withSetting) << isBackedUp;
            start();
            for (const std::string& name : backups())
                std::filesystem::remove(folder + "/bak/" + name);
            openFile(folder + "/modelisation/house.hov");
        }
}

TEST_F(UnsavedWorkLeft, WhatUndoCannotTakeBackIsWork) {
    runCommand(CommandId::createMetaball);
    ASSERT_TRUE(keepUnsavedWork());
    ASSERT_TRUE(compileMetaballs(12));
    endModeller();
    const auto work = findUnsavedWork();
    ASSERT_TRUE(work);
    EXPECT_EQ(readSceneFile(work->backup)->worldObjects.at(0)->name, "OBJ");
    start();
}

TEST_F(UnsavedWorkLeft, SavedWorkLeavesNoBackup) {
    const std::string scene = folder + "/modelisation/house.hov";
    for (int saves = 0; saves < 2; ++saves) {
        runCommand(CommandId::createCube);
        waitForBackup();
        ASSERT_TRUE(saveOpenScene(scene, {}));
        EXPECT_EQ(backups(), std::vector<std::string>());
    }
    // Unless the user has saved it under that very name.
    runCommand(CommandId::createCube);
    waitForBackup();
    ASSERT_TRUE(saveOpenScene(folder + "/bak/" + backups()[0], {}));
    runCommand(CommandId::createCube);
    while (backups().size() < 2 && !HasFailure()) runLoopTurn(std::chrono::seconds(1));
    EXPECT_EQ(readSceneFile(currentScenePath)->worldObjects.size(), 3u);
    EXPECT_TRUE(readSceneFile(currentScenePath)->textureSlots[0].used);
}

TEST_F(UnsavedWorkLeft, ASaveDeletesNothingThatItDoesNotHold) {
    for (const bool packs : {false, true}) { // which moves corners
        runCommand(CommandId::createCube);
        waitForBackup();
        awaitBackup();
        const std::string backup = folder + "/bak/" + backups()[0];
        // Another copy of the program saves a scene there.
        if (!packs) {
            ASSERT_TRUE(writeSceneFile(theScene, backup, {}));
        }
        ASSERT_TRUE(saveOpenScene(folder + "/modelisation/house.hov",
                                  {.form = packs ? SceneForm::pack : SceneForm::plain}));
        EXPECT_TRUE(std::filesystem::remove(backup)) << packs;
    }
}

TEST_F(UnsavedWorkLeft, WhoDoesNotWantTheNewestIsNotAskedAboutOlderOnes) {
    for (int scenes = 0; scenes < 3; ++scenes) {
        runCommand(CommandId::createCube);
        ASSERT_TRUE(keepUnsavedWork());
    }
    endModeller();
    start();
    EXPECT_FALSE(findUnsavedWork());
    EXPECT_EQ(backups().size(), 3u) << "all are kept";
}

// A disk is full, gets room, and is full again.
TEST_F(UnsavedWorkLeft, AFailureIsToldAgainAfterABackupThatHasSucceeded) {
    const std::string bak = folder + "/bak";
    for (int failures = 0; failures < 2; ++failures) {
        std::filesystem::remove_all(bak);
        { std::ofstream inItsPlace(bak); }
        bool isTold = false;
        user.expect("Attention", [&](OpenDialog& dialog) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "backup has failed", dialog.allText());
            isTold = true;
            dialog.press("Ok");
        });
        runCommand(CommandId::createCube);
        while (!isTold) runLoopTurn(std::chrono::seconds(1));
        std::filesystem::remove(bak);
        std::filesystem::create_directory(bak);
        runCommand(CommandId::createCube);
        waitForBackup();
        awaitBackup();
    }
}

TEST_F(UnsavedWorkLeft, APlayBeginsWithABackup) {
    pauseBeforeBackup = std::chrono::hours(1);
    ASSERT_TRUE(toggleScriptWindow());
    settle();
    type("int typed;");
    settle();
    ASSERT_TRUE(backups().empty());
    startAnimationPlayback();
    waitForBackup();
    stopAnimationPlayback();
}

// The keys play beside a script with a mistake, while its author goes on with it.
TEST_F(UnsavedWorkLeft, TypingIsBackedUpWhileTheKeysPlay) {
    runCommand(CommandId::createCube);
    ASSERT_TRUE(allocateAnimationKeys(3));
    for (int key = 1; key <= 3; ++key)
        currentObject()->animationKeys.keys[key].position = {float(key), 0, 0};
    editor.scriptRenderParams.single = false;
    ASSERT_TRUE(toggleScriptWindow());
    settle();
    type("int 5;");
    settle();
    startAnimationPlayback();
    waitForBackup();
    settle();
    type("int mended;");
    const auto played = [] { return 4 * theScene.animation.loopCount + playback.animationTime; };
    const float before = played();
    const auto backup = [&] { return readSceneFile(folder + "/bak/" + backups().at(0)); };
    while (backup()->script.find("mended") == std::string::npos)
        runLoopTurn(std::chrono::milliseconds(1));
    EXPECT_EQ(backup()->worldObjects.at(0)->position, Vec3()) << "as the play leaves it";
    EXPECT_GE(played(), before) << "it goes on";
    EXPECT_GT(currentObject()->position.x, 0);
}

TEST_F(UnsavedWorkLeft, SignalsEndTheProgramAsExitDoes) {
    runCommand(CommandId::createCube);
    theScene.textureSlots[0].opacity = 40;
    raise(SIGTERM);
    endAndOpenWhatIsLeft();
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(theScene.textureSlots[0].opacity, 40) << "the last backup has the textures";

    // Also under a dialog. What was opened and not saved is still unsaved.
    user.expect("Generated Parameters", [](OpenDialog& dialog) {
        raise(SIGTERM);
        dialog.waitUntil([] { return false; });
    });
    runCommand(CommandId::generatedParameters);
    endAndOpenWhatIsLeft();
    EXPECT_EQ(theScene.worldObjectCount(), 1);

    // Also when a script does not give the program back, at the start or at the end of its play.
    for (const char* function : {"OPEN", "CLOSE"}) {
        runCommand(CommandId::createCube);
        theScene.sceneScript = "void OPEN() {} void LOOP() {} void CLOSE() {}";
        const std::string empty = std::string(function) + "() {";
        theScene.sceneScript.insert(theScene.sceneScript.find(empty) + empty.size(),
                                    "int i; i=0; while (i<10) PARAMETER1=1;");
        updateAnimationScript();
        ASSERT_TRUE(animationScript());
        scriptHost.mayContinue = [ask = scriptHost.mayContinue] { return raise(SIGTERM), ask(); };
        startAnimationPlayback();
        raise(SIGTERM);
        endAndOpenWhatIsLeft();
    }
    EXPECT_EQ(theScene.worldObjectCount(), 3);
}

TEST_F(UnsavedWorkLeft, ALostDisplayTakesNothingWithIt) {
    runCommand(CommandId::createCube);
    theScene.textureSlots[0].opacity = 40;
    startAnimationPlayback();
    saveWorkInHaste();
    ASSERT_EQ(backups().size(), 1u);
    const auto file = readSceneFile(folder + "/bak/" + backups()[0]);
    ASSERT_TRUE(file) << file.reason();
    EXPECT_EQ(file->textureSlots[0].opacity, 40);
}

TEST_F(UnsavedWorkLeft, TheNextStartNamesWhatNoSceneHolds) {
    const std::string backup = folder + "/bak/b.hov", note = backup + ".unsaved";
    ASSERT_TRUE(saveOpenScene(backup, {}));
    { const LockedFile left(note, ""); }
    EXPECT_EQ(takeUnsavedWork()->backup, backup);
    EXPECT_FALSE(takeUnsavedWork()) << "it is told once";
    const LockedFile running(note, "");
    EXPECT_FALSE(takeUnsavedWork()) << "its program still runs";
}

// Two programs had the scene open, or an archive has given its file another time.
TEST_F(UnsavedWorkLeft, ASaveOfSomebodyElseHidesNoWork) {
    const std::string scene = folder + "/modelisation/house.hov";
    ASSERT_TRUE(saveOpenScene(scene, {}));
    openFile(scene);
    runCommand(CommandId::createCube);
    for (const bool byOthers : {false, true}) {
        endModeller();
        if (byOthers)
            std::filesystem::last_write_time(scene, std::filesystem::file_time_type::clock::now() +
                                                        std::chrono::hours(2));
        answerToUnsavedWork = "Open it";
        start();
        EXPECT_EQ(theScene.worldObjectCount(), 1);
        EXPECT_EQ(currentScenePath, scene);
        EXPECT_EQ(isSceneFileOfOthers(scene), byOthers) << "\"Save\" would replace their work";
    }
}

// What ended the program may be the work itself, or the driver that draws it.
TEST_F(UnsavedWorkLeft, OpenedWorkHasABackupAtOnce) {
    runCommand(CommandId::createCube);
    endModeller();
    const auto left = findUnsavedWork();
    answerToUnsavedWork = "Open it";
    start();
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    const auto notes = listFiles(folder + "/bak", "*.unsaved");
    ASSERT_EQ(notes.size(), 1u);
    EXPECT_NE(folder + "/bak/" + notes[0], left->backup + ".unsaved");
    EXPECT_EQ(readSceneFile(folder + "/bak/" + notes[0].substr(0, notes[0].rfind('.')))
                  ->worldObjects.size(),
              1u);
}

TEST_F(UnsavedWorkLeft, WhoGoesBackToTheSavedSceneIsNotAskedAgain) {
    const std::string scene = folder + "/modelisation/house.hov",
                      other = folder + "/modelisation/other.hov";
    ASSERT_TRUE(saveOpenScene(other, {}));
    ASSERT_TRUE(saveOpenScene(scene, {}));
    for (const auto& [next, isNamed] : {std::pair(scene, false), {other, true}}) {
        runCommand(CommandId::createCube);
        openFile(next);
        EXPECT_EQ(theScene.worldObjectCount(), 0);
        EXPECT_EQ(takeUnsavedWork().has_value(), isNamed) << next;
    }
    EXPECT_EQ(backups().size(), 2u) << "both are kept";
}

TEST_F(UnsavedWorkLeft, WhoHasSavedABackupByHandIsNotAskedAboutIt) {
    const std::string scene = folder + "/modelisation/house.hov",
                      other = folder + "/modelisation/other.hov";
    ASSERT_TRUE(saveOpenScene(other, {}));
    ASSERT_TRUE(saveOpenScene(scene, {}));
    runCommand(CommandId::createCube);
    openFile(other);
    openFile(folder + "/bak/" + backups().at(0));
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    ASSERT_TRUE(saveOpenScene(scene, {}));
    EXPECT_FALSE(takeUnsavedWork());
}

TEST_F(UnsavedWorkLeft, WhoEndsTheProgramAtTheQuestionIsAskedAgain) {
    runCommand(CommandId::createCube);
    endModeller();
    user.expect("Unsaved work", [](OpenDialog& dialog) {
        raise(SIGTERM);
        dialog.waitUntil([] { return false; });
    });
    ASSERT_TRUE(startModeller(""));
    endAndOpenWhatIsLeft();
    EXPECT_EQ(theScene.worldObjectCount(), 1);
}

TEST_F(UnsavedWorkLeft, WhatIsOpenedInPlaceOfAnotherFileIsNamed) {
    const std::string scene = folder + "/modelisation/house.hov",
                      other = folder + "/modelisation/other.hov";
    ASSERT_TRUE(saveOpenScene(other, {}));
    ASSERT_TRUE(saveOpenScene(scene, {}));
    runCommand(CommandId::createCube);
    endModeller();
    setenv("KORVANE_FOLDER", ".", 1);
    user.expect("Unsaved work", [&](OpenDialog& dialog) {
        EXPECT_PRED_FORMAT2(testing::IsSubstring, scene, dialog.allText());
        dialog.press("Open it");
    });
    ASSERT_TRUE(startModeller(other));
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(currentScenePath, scene) << "\"Save\" writes the scene, not its backup";
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "other.hov was not opened", editor.viewMessageText);
}

TEST_F(UnsavedWorkLeft, ProgramsThatStartTogetherHaveFilesOfTheirOwn) {
    endModeller();
    const std::time_t now = std::time(nullptr);
    std::vector<std::unique_ptr<LockedFile>> ofOthers;
    for (std::time_t time = now; time < now + 30; ++time)
        ofOthers.push_back(std::make_unique<LockedFile>(
            folder + "/bak/backup_" + makeDateStamp(*std::localtime(&time)) + ".hov.unsaved", ""));
    start();
    runCommand(CommandId::createCube);
    waitForBackup();
    for (const auto& other : listFiles(folder + "/bak", "*.unsaved"))
        EXPECT_TRUE(isLocked(folder + "/bak/" + other));
    EXPECT_EQ(listFiles(folder + "/bak", "*.unsaved").size(), ofOthers.size() + 1);
}

TEST_F(UnsavedWorkLeft, TheSaveOfSomebodyElseIsNotOverwrittenUnseen) {
    const std::string path = folder + "/modelisation/shared.hov";
    ASSERT_TRUE(saveOpenScene(path, {}));
    const auto save = [&](bool byOthers) {
        user.expect("Save HOV", [](OpenDialog& dialog) { dialog.press("Save"); });
        user.expect("Overwrite ?", [byOthers](OpenDialog& dialog) {
            EXPECT_EQ(dialog.allText().find("has changed") != std::string::npos, byOthers)
                << dialog.allText();
            dialog.press("Ok");
        });
        runCommand(CommandId::saveScene);
    };
    save(false);
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() +
                                               std::chrono::seconds(1));
    save(true);
    save(false);
}

TEST_F(UnsavedWorkLeft, ASceneWhoseFileNowHoldsOnlyAPartIsNotLost) {
    const std::string path = folder + "/modelisation/stall.hov";
    for (const std::string part : {"Texture Bank", "Object only"}) {
        runCommand(CommandId::createCube);
        ASSERT_TRUE(saveOpenScene(path, {}));
        user.expect("Save HOV", [&](OpenDialog& dialog) {
            dialog.press(part);
            dialog.press("Save");
        });
        user.expect("Overwrite ?", [](OpenDialog& dialog) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "It will hold", dialog.allText());
            dialog.press("Ok");
        });
        runCommand(CommandId::saveScene);
        EXPECT_FALSE(isSceneFileOfOthers(path)) << part;
        endModeller();
        const auto work = findUnsavedWork();
        ASSERT_TRUE(work) << part;
        const auto file = readSceneFile(work->backup);
        ASSERT_TRUE(file) << file.reason();
        EXPECT_TRUE(file->textureSlots[0].used && !file->worldObjects.empty()) << part;
        start();
    }
}

} // namespace
} // namespace korvane
