#include "modeller.h"

#include "app/backup.h"
#include "app/commands.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "app/script_editor.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/settings.h"
#include "formats/images/png.h"

namespace korvane {
namespace {

struct SceneFiles : Modeller {
    std::string savedAs(const std::string& name, const SaveOptions& options = {}) {
        const std::string path = folder + "/" + name;
        EXPECT_TRUE(saveOpenScene(path, options));
        return path;
    }

    // Ends the program and starts it again. Gives the backups that are there then.
    std::vector<std::string> restart() {
        endModeller();
        const auto backups = listFiles(folder + "/bak", "*.hov");
        start();
        return backups;
    }
};

TEST_F(SceneFiles, ASavedSceneIsFoundAmongTheRecentFiles) {
    runCommand(CommandId::createCube);
    editor.cameraYaw = 77;
    const std::string path = savedAs("for\xC3\xAAt 1.hov");
    restart();

    runCommand(CommandId::createCube);
    runCommand(CommandId::createCube);
    runCommand(CommandId::recentFile1);
    settle();
    EXPECT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(editor.cameraYaw, 77);
    EXPECT_EQ(currentScenePath, path);
    EXPECT_EQ(undoCount(), 0) << "they would put objects of the old scene into the new one";

    for (const char* name : {"b.hov", "c.hov", "b.hov", "line\nfeed.hov"}) savedAs(name);
    EXPECT_EQ(settings.recentFiles,
              (std::array<std::string, 6>{folder + "/c.hov", folder + "/b.hov", path}));
}

// Else the game is silent where the user has put it.
TEST_F(SceneFiles, SoundsGoWithTheirSceneIntoAnotherFolder) {
    const std::string there = folder + "/game";
    for (const std::string& path : {folder + "/sounds", there}) ASSERT_TRUE(makeFolder(path));
    const auto write = [&](const std::string& path, uint8_t byte) {
        ASSERT_TRUE(writeFile(path, Bytes{byte}));
    };
    for (const char* name : {"sounds/bell.wav", "sounds/c.wav", "sounds/dot.wav", "tune.mod",
                             "mine.png", "next.hov", "unnamed.wav", "sky.Png", "tune.png"})
        write(folder + "/" + name, 1);
    write(there + "/mine.png", 2);
    savedAs("a.hov");
    theScene.sceneScript =
        R"(void OPEN() { loadSound(0,"sounds\bell.wav",0); loadMusic(0,"tune.mod");
        loadEnvironment("mine.png"); nextScene("next.hov"); loadSound(1,"../a.hov",0);
        loadSound(2,"sounds\\c.wav",0); loadSound(3,"./sounds//dot.wav",0);
        petalsCreateClouds(1,"sky.jpg",0,1,1); loadSound(4,"sounds/../unnamed.wav",0);
        loadSound(5,"Sounds/../Unnamed.wav",0); })";
    user.expectMessage("stay in " + folder +
                       ": Sounds/../Unnamed.wav, next.hov, sounds/../unnamed.wav");
    savedAs("game/a.hov");
    for (const char* name : {"bell.wav", "c.wav", "dot.wav"})
        EXPECT_TRUE(isRegularFile(there + "/sounds/" + name)) << name;
    for (const char* name : {"tune.mod", "sky.Png"})
        EXPECT_TRUE(isRegularFileAsSpelled(there + '/' + name)) << name;
    EXPECT_EQ(readFile(there + "/mine.png")->at(0), 2) << "that of the folder stays";
    EXPECT_FALSE(findPath(there + "/next.hov") || findPath(there + "/tune.png"));
    EXPECT_FALSE(findPath(there + "/unnamed.wav"));
}

TEST_F(SceneFiles, ANewNameTellsThatTheScoresStayWithTheOldOne) {
    savedAs("game.hov");
    ASSERT_TRUE(makeFolder(folder + "/game.data"));
    savedAs("game.hov");
    user.expectMessage("stay in " + folder + ": game.data (the script now looks in game2.data)");
    savedAs("game2.hov");
}

// Scenes come from strangers, and are saved where the user's own files are.
TEST_F(SceneFiles, OnlyMediaGoWithASceneIntoAnotherFolder) {
    const std::string there = folder + "/home";
    for (const char* name : {"/modules", "/.config", "/a.data", "/home"})
        ASSERT_TRUE(makeFolder(folder + name));
    const char* names[]{".bash_profile", ".config/x.wav", "link.mod", "modules/a.so", "own.txt"};
    std::string script = "void OPEN() {";
    for (const std::string name : names) {
        script += " loadSound(0,\"" + name + "\",0);";
        if (name == "link.mod") continue;
        ASSERT_TRUE(writeFile(folder + '/' + name, Bytes{1}));
    }
    std::filesystem::create_symlink(folder + "/own.txt", folder + "/link.mod");
    savedAs("a.hov");
    theScene.sceneScript = script + " }";
    // What nobody hears of is missed only in the game.
    user.expectMessage("stay in " + folder +
                       ": a.data, .bash_profile, .config/x.wav, link.mod, modules/a.so, own.txt");
    savedAs("home/a.hov");
    for (const char* name : names) EXPECT_FALSE(findPath(there + '/' + name)) << name;
}

TEST_F(SceneFiles, AFailureChangesNothing) {
    const std::string bank = savedAs("a.bank", {.content = SceneContent::textureBank});
    const std::string path = savedAs("a.hov"), cut = folder + "/cut.hov";
    ASSERT_TRUE(writeFile(cut, *readBeginningOfFile(path, 1000)));
    runCommand(CommandId::createCube);
    const Bytes before = encodeOpenScene({})->bytes;
    const auto recent = settings.recentFiles;

    for (const std::vector<std::string>& files :
         {std::vector{cut}, {folder + "/gone.hov"}, {cut, bank}}) {
        user.expectMessage(files[0]);
        takeDroppedFiles(files);
    }
    EXPECT_FALSE(saveOpenScene(folder + "/no folder/b.hov", {}));
    EXPECT_TRUE(encodeOpenScene({})->bytes == before);
    EXPECT_EQ(currentScenePath, path);
    EXPECT_EQ(settings.recentFiles, recent);
    EXPECT_EQ(undoCount(), 1);
}

TEST_F(SceneFiles, WhatIsAddedIsMarked) {
    runCommand(CommandId::createCube);
    currentObject()->faces[0].texture = 7;
    for (const char* name : {"DOOR", "TAG", "FIFTEEN_LETTERS"}) {
        Object object;
        object.name = name;
        ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(object)));
    }
    const std::string added = savedAs("added.hov"), own = savedAs("own.hov");
    openSceneOrBankFile(added, {.addObjectsOnLoad = true});
    settle();
    std::string names;
    for (const auto& object : theScene.addedObjects) names += object->name + " ";
    EXPECT_EQ(names, "DOOR TAG FIFTEEN_LETTERS DOOR! TAG FIFTEEN_LETTERS ");
    EXPECT_TRUE(editor.multipleSelectionMode);
    EXPECT_FALSE(theScene.worldObjects[0]->selected);
    EXPECT_TRUE(theScene.worldObjects.at(1)->selected);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "not here: 7. Load", editor.viewMessageText);
    EXPECT_EQ(currentScenePath, own) << "the next save must not propose the added file";
}

// The first animations had no keys for the camera.
TEST_F(SceneFiles, AnAnimationWithoutCameraPlaysFromTheViewOfItsScene) {
    runCommand(CommandId::createCube);
    ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(1); }));
    editor.cameraDistance = 40;
    const std::string path = savedAs("old.hov");
    Bytes file = *readFile(path);
    constexpr size_t animationVersion = 337, countsAndMarker = 12, cameraKeys = 3 * 40;
    constexpr std::string_view begin("ANM", 4), keys("XXX", 4);
    const auto animation = std::search(file.begin(), file.end(), begin.begin(), begin.end());
    const auto camera =
        std::search(animation, file.end(), keys.begin(), keys.end()) + countsAndMarker;
    file.erase(camera, camera + cameraKeys);
    file[animationVersion] = 1;
    ASSERT_TRUE(writeFile(path, file));
    editor.cameraDistance = 7;
    openFile(path);
    const CameraKey& key = theScene.animation.cameraKeys.at(1);
    EXPECT_EQ(key.distance, 40);
    EXPECT_NEAR(lengthVec3(key.eye - key.target), 40, 0.01);
    EXPECT_EQ(key.eye, theScene.animation.cameraStart.eye);
}

TEST_F(SceneFiles, UnsavedWorkLeavesABackup) {
    runCommand(CommandId::createCube);
    savedAs("a.hov");
    ASSERT_TRUE(restart().empty());

    runCommand(CommandId::createCube);
    settle();
    EXPECT_EQ(editor.changeCounter, 0) << "the idle loop has made one";
    theScene.worldObjects[0]->position = {1, 2, 3}; // as the rest of a drag, which is not counted
    const auto backups = restart();
    ASSERT_EQ(backups.size(), 1u);
    openFile(folder + "/bak/" + backups[0]);
    EXPECT_EQ(theScene.worldObjects.at(0)->position, (Vec3{1, 2, 3}));
}

TEST_F(SceneFiles, UnsavedWorkOutlivesTheNextSceneWithItsTextures) {
    const std::string other = savedAs("other.hov");
    runCommand(CommandId::createCube);
    theScene.worldObjects[0]->name = "UNSAVED";
    theScene.textureSlots[0].opacity = 40;
    takeDroppedFiles({other});
    const auto kept = listFiles(folder + "/bak", "*.hov");
    ASSERT_EQ(kept.size(), 1u);

    for (int i = 0; i < 3; ++i) runCommand(CommandId::createCube);
    settle();
    EXPECT_EQ(restart().size(), 2u);
    openFile(folder + "/bak/" + kept[0]);
    EXPECT_EQ(theScene.worldObjects.at(0)->name, "UNSAVED");
    EXPECT_EQ(theScene.textureSlots[0].opacity, 40);
}

TEST_F(SceneFiles, ABackupShowsThePictureOfItsScene) {
    PixelImage picture;
    picture.width = picture.height = 2;
    picture.pixels.assign(16, 255);
    const std::string path = savedAs("seen.hov", {.thumbnail = encodePngRgbaToMemory(picture)});
    restart();
    openFile(path);
    runCommand(CommandId::createCube);
    const auto backups = restart();
    ASSERT_EQ(backups.size(), 1u);
    const auto preview = readScenePreview(folder + "/bak/" + backups[0]);
    ASSERT_TRUE(preview) << preview.reason();
    EXPECT_EQ(preview->thumbnail.pixels, picture.pixels);
}

TEST_F(SceneFiles, ATypedScriptAloneLeavesABackup) {
    ASSERT_TRUE(toggleScriptWindow());
    for (QWidget* widget : QApplication::allWidgets())
        if (auto* edit = qobject_cast<QPlainTextEdit*>(widget)) edit->insertPlainText("int typed;");
    const auto backups = restart();
    ASSERT_EQ(backups.size(), 1u);
    openFile(folder + "/bak/" + backups[0]);
    EXPECT_NE(theScene.sceneScript.find("int typed;"), std::string::npos);
}

TEST_F(SceneFiles, AFailedBackupIsToldOnce) {
    std::filesystem::remove_all(folder + "/bak");
    user.expectMessage("backup");
    for (int i = 0; i < 3; ++i) {
        runCommand(CommandId::createCube);
        settle();
    }
    endBackups();
}

TEST_F(SceneFiles, WorkThatNoBackupHoldsGoesOnlyByTheUsersWill) {
    const std::string other = savedAs("other.hov");
    std::filesystem::remove_all(folder + "/bak");
    runCommand(CommandId::createCube);
    savedAs("without textures.hov", {.content = SceneContent::objectsOnly});

    user.expect("Attention", "Keep the scene");
    openFile(other);
    user.expect("Attention", [](OpenDialog& dialog) { dialog.cancel(); });
    runCommand(CommandId::exit);
    while (const auto message = takeMessage(std::chrono::milliseconds(0)))
        EXPECT_NE(message->id, WM_QUIT);
    EXPECT_EQ(theScene.worldObjectCount(), 1);

    user.expect("Attention", "Go on");
    openFile(other);
    EXPECT_EQ(theScene.worldObjectCount(), 0);
}

TEST_F(SceneFiles, AStepThatGoesOnAfterASaveIsUnsavedWork) {
    runCommand(CommandId::createCube);
    const UndoableCommand step = beginUndoableCommand("bend");
    const auto moveTo = [&](float x) {
        EXPECT_TRUE(step.run([x] {
            changeMesh(*theScene.worldObjects[0]).vertices[0].localPosition.x = x;
            return Result<void>();
        }));
    };
    moveTo(1);
    savedAs("a.hov");
    moveTo(2);
    EXPECT_EQ(restart().size(), 1u);
}

} // namespace
} // namespace korvane
