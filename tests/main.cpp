// The entry of every test program. Tests need no display, and they run side by side: each run
// has a folder for temporary files of its own, which testing::TempDir() names, and the software
// renderer works without threads.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

static void setUnlessGiven(const char* name, const char* value) {
    const char* given = getenv(name);
    if (!given || !*given) setenv(name, value, 1);
}

int main(int count, char** arguments) {
    std::string folder = (std::filesystem::temp_directory_path() / "korvane-test-XXXXXX").string();
    if (!mkdtemp(folder.data())) return 1;
    setenv("TEST_TMPDIR", folder.c_str(), 1);
    setUnlessGiven("QT_QPA_PLATFORM", "offscreen");
    setUnlessGiven("LP_NUM_THREADS", "0");
    // Windows without a screen bring thousands of warnings, and a failure stands between them.
    setUnlessGiven("QT_LOGGING_RULES", "default.warning=false");

    testing::InitGoogleTest(&count, arguments);
    const int result = RUN_ALL_TESTS();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
    return result;
}
