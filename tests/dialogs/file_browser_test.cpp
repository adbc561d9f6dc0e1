#include "support/dialog_user.h"

#include <filesystem>
#include <fstream>

#include <QKeyEvent>

#include "dialogs/file_browser.h"
#include "dialogs/file_questions.h"
#include "dialogs/preview_grid.h"
#include "formats/images/png.h"
#include "platform/files.h"

namespace korvane {
namespace {

namespace fs = std::filesystem;
using Lines = std::vector<std::string>;

struct Browser : testing::Test {
    void SetUp() override {
        for (const char* folder : {"[a.b]", "cave", ".hidden"})
            fs::create_directories(root + "/" + folder);
        for (const char* file : {"[old].hov", "Level.HOV", "a.bank", ".saving.hov", "notes.txt"})
            std::ofstream(root + "/" + file) << "x";
        browserFolder = root;
    }
    void TearDown() override { fs::remove_all(root); }

    bool save(std::string proposed = {}) {
        return askFileName({.title = "Save",
                            .button = "Save",
                            .extension = "hov",
                            .masks = {"*.hov", "*.bank"},
                            .proposedName = std::move(proposed)},
                           [&](const std::string& path, const Dialog&) {
                               written.push_back(path);
                               return writeFile(path, {});
                           });
    }

    const std::string root = absolutePath(testing::TempDir() + "browser");
    Lines written;
    const WindowSystem windows;
    DialogUser user;
};

TEST_F(Browser, TellsFoldersFromFilesWhateverTheirNames) {
    browserFolder = root + "/gone/deeper";
    user.expect("Save", [&](OpenDialog& dialog) {
        const Lines all{"..", "[a.b]", "cave", "[old].hov", "Level.HOV", "a.bank"};
        EXPECT_EQ(dialog.lines(browserList), all);
        dialog.doubleClick(browserList, "[a.b]");
        EXPECT_EQ(dialog.text(browserFolderLabel), root + "/[a.b]");
        dialog.doubleClick(browserList, "..");
        dialog.doubleClick(browserList, "[old].hov");
        EXPECT_EQ(dialog.text(fileNameEdit), "[old].hov");
        dialog.type(fileNameEdit, "/");
        dialog.press("Save");
        EXPECT_NE(dialog.lines(browserList).front(), "..");
        dialog.cancel();
    });
    EXPECT_FALSE(save());
    EXPECT_EQ(browserFolder, "/") << "the next dialog goes on here";
    EXPECT_EQ(written, Lines{});
}

TEST_F(Browser, MakesThePathFromFolderAndName) {
    for (const auto& [typed, path] :
         std::vector<std::pair<std::string, std::string>>{{"forêt 1", "/forêt 1.hov"},
                                                          {"x.bank", "/x.bank"},
                                                          {"cave", "/cave.hov"},
                                                          {"[a.b]/лес", "/[a.b]/лес.hov"},
                                                          {root + "/cave/../far", "/far.hov"}}) {
        user.expect("Save", [name = typed](OpenDialog& dialog) {
            dialog.type(fileNameEdit, name);
            dialog.press("Save");
        });
        EXPECT_TRUE(save());
        EXPECT_TRUE(fs::exists(root + path)) << typed;
    }
}

TEST_F(Browser, AProposedPathFollowsTheUserIntoAnotherFolder) {
    user.expect("Save", [](OpenDialog& dialog) {
        dialog.doubleClick(browserList, "cave");
        dialog.press("Save");
    });
    save(root + "/Level.HOV");
    EXPECT_EQ(written, Lines{root + "/cave/Level.HOV"});
}

TEST_F(Browser, WhatIsTypedFirstIsTheNameAndChoosesNoOtherFile) {
    user.expect("Save", [](OpenDialog& dialog) {
        for (const char* letter : {"L", "e"}) {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, letter);
            QCoreApplication::sendEvent(QApplication::activeModalWidget()->focusWidget(), &key);
        }
        dialog.press("Save");
    });
    EXPECT_TRUE(save("proposed.hov"));
    EXPECT_EQ(written, Lines{root + "/Le.hov"});
}

TEST_F(Browser, StaysOpenUntilAFileIsWrittenWithConsent) {
    user.expect("Save", [](OpenDialog& dialog) {
        for (const char* name : {"", "nowhere/x", "level", "level"}) {
            dialog.type(fileNameEdit, name);
            dialog.press("Save");
        }
    });
    user.expectMessage("Type a name");
    user.expectMessage("nowhere/x.hov");
    user.expect("Overwrite ?", [&](OpenDialog& dialog) {
        EXPECT_PRED_FORMAT2(testing::IsSubstring, root + "/Level.HOV", dialog.allText());
        dialog.press("Forget");
    });
    user.expect("Overwrite ?", "Ok");
    EXPECT_TRUE(save());
    EXPECT_EQ(written, (Lines{root + "/nowhere/x.hov", root + "/Level.HOV"}));
}

TEST(FileSizes, HaveThreeDigits) {
    for (const auto& [size, text] :
         std::vector<std::pair<uint64_t, std::string>>{{0, ""},
                                                       {999, "999o"},
                                                       {1536, "1.50Ko"},
                                                       {52'224, "51.0Ko"},
                                                       {1012, "0.99Ko"},
                                                       {1'031'168, "0.98Mo"},
                                                       {5ull << 30, "5.00Go"}})
        EXPECT_EQ(fileSizeText(size), text);
}

TEST_F(Browser, ThumbnailsShowTheListedFileAndThoseInSightFirst) {
    const std::string wall = root + "/wall.png";
    ASSERT_TRUE(writePngFile(PngFilter::none, {{255, 0, 0, 255}, 1, 1, true}, wall));
    Lines paths(6, root + "/wall.tga"); // not the same picture, and not there
    paths.push_back(wall);

    constexpr int cell = 72, width = 6 * cell;
    PreviewGrid grid(width, 100, true);
    const auto at = [&](int x, int y) { return grid.drawPreviewGrid()[size_t(y * width + x)]; };
    grid.resetPreviewGrid(paths);
    grid.scrollBy(1000);
    grid.loadPreviewImage();
    EXPECT_EQ(at(4, 4), 76 * 0x010101u) << "red as a bump map";
    while (grid.loadPreviewImage()) {
    }
    grid.choose(wall);
    EXPECT_EQ(at(0, 25), 0xFF0000u) << "its frame";
    EXPECT_EQ(grid.chooseAt(24 * width + 80), paths[1]);
    EXPECT_EQ(grid.chooseAt(25 * width + 80), std::nullopt) << "beside the last one";
    EXPECT_EQ(grid.chooseAt(25 * width + 70), wall);
    grid.scrollBy(-100);
    EXPECT_EQ(at(4, 4), 0x808080u);
    EXPECT_EQ(at(12, 4), 0xFFFFFFu);
    EXPECT_EQ(grid.refusalOfChosen(), "");
    grid.choose(paths[0]);
    EXPECT_NE(grid.refusalOfChosen(), "") << "a chequerboard alone tells no reason";

    PreviewGrid large(width, 2 * cell, true);
    large.resetPreviewGrid(paths);
    large.openAt(wall);
    EXPECT_EQ(large.chooseAt(25 * width + 80), paths[1]) << "all fit without scrolling";
}

} // namespace
} // namespace korvane
