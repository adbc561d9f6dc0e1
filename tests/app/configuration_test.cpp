#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include <gtest/gtest.h>

#include "app/configuration.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

class Configuration : public testing::Test {
protected:
    void SetUp() override {
        std::filesystem::create_directory(folder);
        setenv("KORVANE_FOLDER", folder.c_str(), 1);
        std::filesystem::remove(path);
    }

    std::string file() const {
        const auto bytes = readFile(path);
        return bytes ? std::string(bytes->begin(), bytes->end()) : "";
    }

    // Line `number`, from 1, holds this text.
    void readWith(int number, const std::string& line) {
        std::string text(size_t(number - 1), '\n');
        text += line + "\n";
        ASSERT_TRUE(writeFile(path, bytesOfText(text)));
        ASSERT_TRUE(readConfigFile());
    }

    void TearDown() override { std::filesystem::remove_all(folder); }

    const std::string folder = testing::TempDir() + "configuration";
    const std::string path = folder + "/korvane.cfg";
};

TEST_F(Configuration, IsTheSameAfterEveryStart) {
    ASSERT_TRUE(readConfigFile());
    EXPECT_TRUE(firstRunFlag);
    ASSERT_TRUE(writeConfigFile());
    settings.recentFiles[1] = "/scenes/my [first] level.hov";
    settings.panelColorG = 200;
    settings.adviceIndex = -1;
    ASSERT_TRUE(writeConfigFile());
    const std::string written = file();
    EXPECT_EQ(std::ranges::count(written, '\n'), 27);
    EXPECT_NE(written.find("\ntree_shadows = [on]\n"), std::string::npos)
        << "as new scenes have it";

    ASSERT_TRUE(readConfigFile());
    EXPECT_FALSE(firstRunFlag);
    ASSERT_TRUE(writeConfigFile());
    EXPECT_EQ(file(), written);
}

TEST_F(Configuration, ReadsWhatUsersTypeIntoIt) {
    readWith(1, "any key = [on]");
    EXPECT_TRUE(settings.fccActive) << "lines are known by their place";
    readWith(1, "fcc_active = [On]");
    EXPECT_FALSE(settings.fccActive);
    readWith(10, "recent_file_1 = [a[1.hov]");
    EXPECT_EQ(settings.recentFiles[0], "a[1.hov");
    readWith(22, "size_window_x = [wide]");
    EXPECT_EQ(settings.windowSizeX, 1240);
    readWith(5, "backups_frequency = [0]");
    EXPECT_EQ(settings.backupsFrequency, 1) << "others divide by it";
    EXPECT_EQ(settings.windowSizeY, 950) << "a short file leaves the rest as it is built in";
    readWith(24, "advises = [7]");
    EXPECT_EQ(settings.adviceIndex, 0);
}

TEST_F(Configuration, WhatAnotherCopyOfTheProgramHasWrittenMeanwhileStays) {
    ASSERT_TRUE(readConfigFile());
    settings.recentFiles = {"old", "older"};
    ASSERT_TRUE(writeConfigFile());

    std::string text = file();
    for (const auto& [line, ofOther] : {std::pair("file_1 = [old]", "file_1 = [maze]"),
                                        {"file_2 = [older]", "file_2 = [old]"},
                                        {"icons = [1]", "icons = [2]"},
                                        {"color_g = [88]", "color_g = [7]"}})
        text.replace(text.find(line), std::strlen(line), ofOther);
    ASSERT_TRUE(writeFile(path, bytesOfText(text)));

    settings.recentFiles = {"cave", "tower", "old", "older"};
    settings.panelColorG = 9;
    ASSERT_TRUE(writeConfigFile());
    ASSERT_TRUE(writeConfigFile());
    ASSERT_TRUE(readConfigFile());
    EXPECT_EQ(settings.iconSet, 2);
    EXPECT_EQ(settings.panelColorG, 9);
    EXPECT_EQ(settings.recentFiles, (std::array<std::string, 6>{"cave", "tower", "maze", "old"}));
}

TEST_F(Configuration, NothingIsLostWhenSomethingElseHasEmptiedTheFile) {
    ASSERT_TRUE(readConfigFile());
    settings.panelColorG = 9;
    settings.textureDirectory = "/my pictures";
    settings.recentFiles = {"old"};
    ASSERT_TRUE(writeConfigFile());
    const std::string whole = file();
    for (const size_t left : {size_t(0), whole.find("backups")}) {
        ASSERT_TRUE(writeFile(path, bytesOfText(whole.substr(0, left))));
        ASSERT_TRUE(writeConfigFile());
        EXPECT_EQ(file(), whole);
    }
}

TEST_F(Configuration, ACopiedFolderUsesItsOwnFiles) {
    ASSERT_TRUE(readConfigFile());
    settings.recentFiles = {folder + "/modelisation/level.hov", folder + "2/other.hov"};
    ASSERT_TRUE(writeConfigFile());
    const std::string copy = folder + " (copy)";
    std::filesystem::remove_all(copy);
    std::filesystem::copy(folder, copy);
    setenv("KORVANE_FOLDER", copy.c_str(), 1);
    ASSERT_TRUE(readConfigFile());
    EXPECT_EQ(settings.textureDirectory, copy + "/textures");
    EXPECT_EQ(settings.objectsDirectory, copy + "/modelisation");
    EXPECT_EQ(settings.wallpaperPath, copy + "/background.jp2");
    EXPECT_EQ(settings.recentFiles[0], copy + "/modelisation/level.hov");
    EXPECT_EQ(settings.recentFiles[1], folder + "2/other.hov") << "it lies elsewhere";
    std::filesystem::remove_all(copy);
}

TEST_F(Configuration, ProgramWorksWithoutAFolderToWriteIn) {
    setenv("KORVANE_FOLDER", (folder + "/missing").c_str(), 1);
    EXPECT_FALSE(readConfigFile());
    EXPECT_EQ(settings.windowSizeX, 1240);
}

} // namespace
} // namespace korvane
