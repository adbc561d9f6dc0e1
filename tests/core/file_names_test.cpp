#include "core/file_names.h"

#include <gtest/gtest.h>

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

} // namespace
} // namespace korvane
