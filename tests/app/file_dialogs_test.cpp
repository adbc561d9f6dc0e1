#include "modeller.h"

#include <fstream>

#include "app/commands.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "core/precision.h"
#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/questions.h"
#include "editing/objects_log.h"
#include "editor/command_ids.h"
#include "editor/settings.h"
#include "formats/images/png.h"
#include "scene/file/scene_file.h"

namespace korvane {
namespace {

constexpr int information = 1004, preview = 1107;

std::string textOf(const std::string& path) {
    const auto bytes = readFile(path);
    return bytes ? std::string(bytes->begin(), bytes->end()) : bytes.reason();
}

TEST_F(Modeller, ASavedSceneIsPreviewedAndCanBeAddedToItself) {
    runCommand(CommandId::createSphere);
    settle();
    user.expect("Add comment to your work", [](OpenDialog& dialog) {
        dialog.type(questionEdit, "A ball");
        dialog.press("Add");
    });
    runCommand(CommandId::editComment);
    user.expect("Save HOV", [](OpenDialog& dialog) {
        dialog.type(fileNameEdit, "forêt 1.2");
        dialog.press("Pack! (index16)");
        dialog.press("Pack! (index32)");
        dialog.press("Save");
    });
    runCommand(CommandId::saveScene);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/forêt 1.2.hov", editor.viewMessageText);
    std::ofstream(folder + "/modelisation/cut.hov") << "no scene";

    user.expect("Load HOV", [](OpenDialog& dialog) {
        const auto middle = [&] { return dialog.picture(preview).pixelColor(160, 120); };
        dialog.choose(browserList, "forêt 1.2.hov");
        for (const char* part : {"PACK32!", "A ball"})
            EXPECT_PRED_FORMAT2(testing::IsSubstring, part, dialog.text(information));
        EXPECT_GT(middle().red(), middle().green() + 40) << "the current object is red";
        dialog.choose(browserList, "cut.hov");
        EXPECT_EQ(middle(), QColor(Qt::black));
        dialog.choose(browserList, "forêt 1.2.hov");
        dialog.press("Load and add objects to scene");
        dialog.press("Load");
    });
    runCommand(CommandId::loadScene);
    EXPECT_EQ(theScene.worldObjectCount(), 2);
}

TEST_F(Modeller, ASavedSceneIsNamedAsTheDiskHasIt) {
    ASSERT_TRUE(makeFolder(folder + "/modelisation/CASE"));
    const std::string path = absolutePath(folder + "/modelisation/CASE/a.hov");
    for (const bool entersFolder : {false, true}) {
        user.expect("Save HOV", [=](OpenDialog& dialog) {
            if (entersFolder) {
                dialog.type(fileNameEdit, folder + "/modelisation/case/");
                dialog.press("Save");
                EXPECT_EQ(dialog.text(browserFolderLabel), folderOf(path));
            }
            dialog.type(fileNameEdit, entersFolder ? "b" : "case/a");
            dialog.press("Save");
        });
        runCommand(CommandId::saveScene);
        EXPECT_EQ(editor.viewMessageText,
                  "Saved: " + folderOf(path) + (entersFolder ? "/b.hov" : "/a.hov"));
    }
}

TEST_F(Modeller, TheFirstLoadOffersSamplesThatAllOpen) {
    const auto samples = listFiles(samplesFolder(), "*.hov");
    ASSERT_FALSE(samples.empty());
    for (const std::string& sample : samples) {
        user.expect("Load HOV", [&](OpenDialog& dialog) {
            dialog.choose(browserList, sample);
            dialog.press("Load");
        });
        runCommand(CommandId::loadScene);
        EXPECT_GT(theScene.worldObjectCount(), 0) << sample;
        clearObjects(theScene, theScene.worldObjects);
    }
    user.expect("Load HOV", [&](OpenDialog& dialog) {
        dialog.press("Get Files from Directory Search");
        EXPECT_EQ(dialog.text(browserFolderLabel), absolutePath(folder + "/modelisation"));
        dialog.cancel();
    });
    runCommand(CommandId::loadScene);

    browserFolder = samplesFolder(); // the bank got a crate from there
    user.expect("Save HOV", [&](OpenDialog& dialog) {
        EXPECT_EQ(dialog.text(browserFolderLabel), absolutePath(folder + "/modelisation"));
        dialog.cancel();
    });
    runCommand(CommandId::saveScene);
}

TEST_F(Modeller, AnExportBeginsBesideTheSceneUntilTheUserGoesElsewhere) {
    const std::string scenes = folder + "/scenes", models = folder + "/models",
                      own = absolutePath(folder + "/modelisation");
    for (const std::string& path : {scenes, models}) ASSERT_TRUE(makeFolder(path));
    ASSERT_TRUE(saveOpenScene(scenes + "/a.hov", {}));
    const auto exportShows = [&](const std::string& shown) {
        user.expect("Export", [&](OpenDialog& dialog) {
            EXPECT_EQ(dialog.text(browserFolderLabel), shown);
            dialog.cancel();
        });
        runCommand(CommandId::exportMap);
    };
    const auto pressOkInSettings = [&](const std::string& objectDirectory) {
        user.expect("Directories & Other Stuffs Configuration", [&](OpenDialog& dialog) {
            if (!objectDirectory.empty()) dialog.type(1005, objectDirectory);
            dialog.press("OK");
        });
        runCommand(CommandId::settings);
    };
    openFile(scenes + "/a.hov"); // as from "Recent Files"
    exportShows(scenes);
    browserFolder = models; // where the last dialog was left
    exportShows(models);
    pressOkInSettings("");
    EXPECT_EQ(absolutePath(browserFolder), own);
    exportShows(scenes);
    pressOkInSettings(models);
    exportShows(models);
}

TEST_F(Modeller, ACommentThatNoFileCouldHoldIsNotTakenAndNotLost) {
    const std::string tooLong(maxSceneCommentLength + 1, 'x');
    user.expect("Add comment to your work", [&](OpenDialog& dialog) {
        dialog.type(questionEdit, tooLong);
        dialog.press("Add");
    });
    user.expectMessage("4095");
    user.expect("Add comment to your work", [&](OpenDialog& dialog) {
        EXPECT_EQ(dialog.text(questionEdit), tooLong);
        dialog.press("Forget");
    });
    runCommand(CommandId::editComment);
    EXPECT_EQ(theScene.sceneComment, "");
}

TEST_F(Modeller, SettingsAreCheckedShownAndKept) {
    const std::string title = "Directories & Other Stuffs Configuration";
    user.expect(title, [](OpenDialog& dialog) {
        dialog.press("High Precision");
        EXPECT_EQ(precision.weldEpsilon, highPrecisionEpsilons.weldEpsilon);
        dialog.press("Economic mode");
        dialog.press("Forget");
    });
    runCommand(CommandId::settings);
    EXPECT_EQ(precision.weldEpsilon, precisionEpsilons.weldEpsilon);
    EXPECT_TRUE(settings.economicMode);
    EXPECT_EQ(settings.erlResolution, 384);

    user.expect(title, [](OpenDialog& dialog) {
        for (const auto& [control, text] :
             std::vector<std::pair<int, std::string>>{{1005, "/modèles"},
                                                      {1105, "999"},
                                                      {1011, "-4"},
                                                      {1012, "9"},
                                                      {1112, "0"},
                                                      {1013, "99999"},
                                                      {1004, "3"}})
            dialog.type(control, text);
        dialog.slide(1023, 3);
        dialog.press("OK");
    });
    runCommand(CommandId::settings);
    settle();
    EXPECT_EQ(browserFolder, "/modèles");
    EXPECT_EQ(settings.animTriScreenSize, (std::array{320, 8192}));
    EXPECT_EQ(settings.backupsFrequency, 8);
    EXPECT_EQ(theScene.lightmapSize, 64);
    theScene.lightmapSize = 32; // as after opening a scene that was lit so
    user.expect(title, "OK");
    runCommand(CommandId::settings);
    EXPECT_EQ(theScene.lightmapSize, 32);
    EXPECT_EQ(renderAccuracyOption, 64) << "that of new scenes";
    EXPECT_GT(countPixels(layout().userOptions, [](QColor c) { return c == QColor(255, 0, 9); }),
              10'000);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "/modèles", textOf(folder + "/korvane.cfg"));
}

TEST_F(Modeller, F9SavesTheWindowUnderAFreeNumber) {
    std::filesystem::remove_all(folder + "/captures");
    key(Qt::Key_F9);
    key(Qt::Key_F9);
    EXPECT_EQ(listFiles(folder + "/captures", "*"),
              (std::vector<std::string>{"screenshot0000.png", "screenshot0001.png"}));
    EXPECT_EQ(editor.viewMessageText, "Saved: " + folder + "/captures/screenshot0001.png");
    const auto before = readPngFile(folder + "/captures/screenshot0000.png");
    const auto shot = readPngFile(folder + "/captures/screenshot0001.png");
    ASSERT_TRUE(before && shot);
    EXPECT_TRUE(shot->pixels == before->pixels) << "it shows what the first one has told";
    ASSERT_EQ(int(shot->width), windows->mainWindow.size().width);
    const QImage shown = picture();
    const QColor panel = shown.pixelColor(shown.width() - 20, shown.height() - 1);
    const uint8_t* saved = &shot->pixels[shot->pixels.size() - 20 * 4];
    EXPECT_NEAR(saved[0], panel.red(), 8);
    EXPECT_NEAR(saved[2], panel.blue(), 8);
}

TEST_F(Modeller, TheLogListsMeshesAndTheirLitParts) {
    Object object;
    object.vertices.push_back({.localPosition = {1, -2.5f, 0}, .normal = {0, 1, 0}});
    Object part;
    part.faces.push_back({.indices = {3, 4, 5},
                          .tag = 9,
                          .texture = -1,
                          .texture2 = 8,
                          .lightmap = 6,
                          .lightmapCell = 7});
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(object)));
    theScene.worldObjects[0]->part = std::make_shared<const Object>(std::move(part));
    ASSERT_TRUE(dumpObjectsLog(theScene, folder + "/log.txt"));
    EXPECT_EQ(textOf(folder + "/log.txt"), "**** Object 0 ****\nObject\n------\n"
                                           "[0]: v:1.000 -2.500 0.000 N:0.000 1.000 0.000\n"
                                           "World Part\n----------\n"
                                           "[0]: 3 4 5, nt: -1, nl: 6, nlv: 7, nt2: 8, tag: 9\n");
}

} // namespace
} // namespace korvane
