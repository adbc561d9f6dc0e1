#include "core/file_names.h"

#include <gtest/gtest.h>

#include "platform/files.h"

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

TEST(FileNames, OnlyFilesCanBeOpened) {
    const std::string folder = testing::TempDir(), path = folder + "opened.txt";
    ASSERT_TRUE(writeFile(path, {}).ok());
    EXPECT_TRUE(canOpenFile(path));
    EXPECT_FALSE(canOpenFile(folder));
    EXPECT_FALSE(canOpenFile(path + ".missing"));
}

} // namespace
} // namespace korvane
