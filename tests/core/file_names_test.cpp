#include "core/file_names.h"

#include <gtest/gtest.h>

#include <fstream>

namespace korvane {
namespace {

TEST(FileNames, TheExtensionFollowsTheLastDot) {
    const std::pair<const char*, const char*> cases[] = {
        {"scene.hov", "HOV"}, {"model.Md3", "MD3"}, {"archive.tar.gz", "GZ"},
        {"noext", "NOEXT"},   {"name.", ""},        {"dir.w2/file", "W2/FILE"},
    };
    for (const auto& [path, extension] : cases)
        EXPECT_EQ(getFileExtensionUpper(path), extension) << path;
}

TEST(FileNames, OnlyFilesCanBeOpenedHoweverTheyAreSpelled) {
    const std::string folder = testing::TempDir();
    std::ofstream(folder + "/Bridge.hov") << "HOV";
    EXPECT_TRUE(canOpenFile(folder + "/bridge.HOV"));
    EXPECT_FALSE(canOpenFile(folder + "/missing.hov"));
    EXPECT_FALSE(canOpenFile(folder));
}

} // namespace
} // namespace korvane
