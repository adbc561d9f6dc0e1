#include <csignal>
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "platform/files.h"

namespace korvane {
namespace {

namespace fs = std::filesystem;

Bytes bytesOf(const std::string& text) { return {text.begin(), text.end()}; }

class Files : public testing::Test {
protected:
    void SetUp() override {
        std::string pattern = (fs::temp_directory_path() / "files-XXXXXX").string();
        root = mkdtemp(pattern.data());
        fs::create_directories(root + "/Data/Samples");
        std::ofstream(root + "/Data/Samples/House.hov") << "house";
    }
    void TearDown() override { fs::remove_all(root); }

    std::string textOf(const std::string& name) {
        const auto bytes = readFile(root + "/" + name);
        return bytes ? std::string(bytes->begin(), bytes->end()) : bytes.reason();
    }

    std::string root;
};

TEST_F(Files, AFileInPiecesReplacesTheOldOneOnlyWhenItIsWhole) {
    const std::string name = "Data/Samples/House.hov";
    enum Ending { dropped, badPatch, committed };
    for (const Ending ending : {dropped, badPatch, committed}) {
        {
            auto file = FileWriter::create(root + "/" + name);
            ASSERT_TRUE(file && file->append(bytesOf("00 frames")));
            EXPECT_EQ(file->patch(ending == badPatch ? 8 : 0, bytesOf("12")).ok(),
                      ending != badPatch);
            EXPECT_EQ(file->append(bytesOf("!")).ok(), ending != badPatch);
            EXPECT_EQ(textOf(name), "house");
            if (ending != dropped) {
                EXPECT_EQ(file->commit().ok(), ending == committed);
            }
        }
        EXPECT_EQ(textOf(name), ending == committed ? "12 frames!" : "house");
        EXPECT_EQ(listFiles(root + "/Data/Samples", "*"), std::vector<std::string>{"House.hov"});
    }
}

TEST_F(Files, PathsComeApartAtEitherSeparator) {
    struct Case {
        std::string path, absolute, folder, name;
    };
    for (const auto& [path, absolute, folder, name] :
         std::vector<Case>{{"/a/b.hov", "/a/b.hov", "/a", "b.hov"},
                           {"/a\\..\\b", "/b", "/a\\..", "b"},
                           {"/a/./b/", "/a/b", "/a/./b", ""},
                           {"/..", "/", "/", ".."},
                           {"b", (fs::current_path() / "b").string(), ".", "b"}}) {
        EXPECT_EQ(absolutePath(path), absolute);
        EXPECT_EQ(folderOf(path), folder);
        EXPECT_EQ(fileNameOf(path), name);
    }
}

TEST_F(Files, FindsNamesWrittenInAnyCaseWithEitherSeparator) {
    const std::string house = root + "/Data/Samples/House.hov";
    for (const char* name : {"/Data/Samples/House.hov", "/data/SAMPLES/house.HOV",
                             "\\DATA\\Samples\\HOUSE.hov", "/data//samples/../Samples/house.hov"}) {
        const auto found = findPath(root + name);
        ASSERT_TRUE(found) << name;
        EXPECT_TRUE(fs::equivalent(*found, house)) << *found;
    }
    EXPECT_TRUE(isFolder(root + "/DATA/samples/"));
    for (const char* name :
         {"/Data/House.hov", "/Data/Samples/House.ho", "/Data/Samples/House.hov/x"})
        EXPECT_FALSE(findPath(root + name)) << name;
    EXPECT_FALSE(findPath(""));
}

TEST_F(Files, FindsNamesInTheAlphabetOfWindows) {
    const std::string name = "/Data/Samples/T\xC3\xBCr.png";
    std::ofstream(root + name) << "door";
    EXPECT_EQ(findPath(root + "/Data/Samples/T\xFCr.png"), root + name);
    EXPECT_EQ(findPath(root + "/Data/Samples/T\xDCR.PNG"), root + name);
    EXPECT_EQ(findPath(root + "/Data/Samples/t\xC3\x9Cr.png"), root + name);
    EXPECT_FALSE(findPath(root + "/Data/Samples/T\xFDr.png"));
}

TEST_F(Files, PrefersTheExactName) {
    std::ofstream(root + "/Data/Samples/HOUSE.hov") << "other";
    EXPECT_EQ(textOf("data/samples/HOUSE.hov"), "other");
    EXPECT_EQ(textOf("data/samples/House.hov"), "house");
}

TEST_F(Files, SavingReplacesTheFileOfThatNameAndKeepsItsRights) {
    const std::string house = root + "/Data/Samples/House.hov";
    fs::permissions(house, fs::perms(0640));
    ASSERT_TRUE(writeFile(root + "/data/samples/HOUSE.HOV", bytesOf("new house")));
    EXPECT_EQ(textOf("Data/Samples/House.hov"), "new house");
    EXPECT_EQ(fs::status(house).permissions(), fs::perms(0640));
    EXPECT_EQ(std::distance(fs::directory_iterator(root + "/Data/Samples"), {}), 1);

    ASSERT_TRUE(writeFile(root + "\\DATA\\Fresh.hov", bytesOf("")));
    EXPECT_EQ(textOf("Data/Fresh.hov"), "");
}

TEST_F(Files, SavingThroughALinkKeepsTheLink) {
    fs::create_symlink("Data/Samples/House.hov", root + "/link.hov");
    ASSERT_TRUE(writeFile(root + "/link.hov", bytesOf("linked")));
    EXPECT_TRUE(fs::is_symlink(root + "/link.hov"));
    EXPECT_EQ(textOf("Data/Samples/House.hov"), "linked");
}

// Tests that fork run first, under this name, before there is a display.
using FilesDeathTest = Files;

TEST_F(FilesDeathTest, AFailedSaveSaysSoAndLeavesTheOldFileWhole) {
    EXPECT_FALSE(writeFile(root + "/missing/House.hov", bytesOf("x")));
    EXPECT_FALSE(writeFile(root + "/Data", bytesOf("x")));

    // A limit on the file size stands in for a full disk.
    const auto child = [&] {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{1000, 1000};
        setrlimit(RLIMIT_FSIZE, &limit);
        const auto saved = writeFile(root + "/Data/Samples/House.hov", Bytes(5000));
        exit(!saved && saved.reason().find("House.hov") != std::string::npos ? 0 : 1);
    };
    EXPECT_EXIT(child(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(textOf("Data/Samples/House.hov"), "house");
    EXPECT_EQ(std::distance(fs::directory_iterator(root + "/Data/Samples"), {}), 1);
}

TEST_F(FilesDeathTest, ASaveClearsAwayWhatADeadProcessWasWriting) {
    const std::string folder = root + "/Data/Samples";
    const auto filesThere = [&] { return std::distance(fs::directory_iterator(folder), {}); };
    const auto child = [&] {
        const auto file = FileWriter::create(folder + "/House.hov");
        _exit(file ? 0 : 1);
    };
    EXPECT_EXIT(child(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(filesThere(), 2);
    auto ours = FileWriter::create(folder + "/Other.hov");
    deleteInterruptedSaves(folder);
    EXPECT_EQ(filesThere(), 2) << "what is being written stays";
    EXPECT_TRUE(ours && ours->commit());
}

TEST_F(Files, ReadingWhatIsNotAFileIsRefusedWithItsName) {
    ASSERT_EQ(mkfifo((root + "/pipe").c_str(), 0600), 0);
    for (const char* name : {"/Data", "/pipe", "/nothing.png"}) {
        const auto bytes = readFile(root + name);
        EXPECT_FALSE(bytes) << name;
        EXPECT_NE(bytes.reason().find(root + name), std::string::npos) << bytes.reason();
    }
}

TEST_F(Files, AppendsMakesAndDeletes) {
    ASSERT_TRUE(makeFolder(root + "/data/Logs"));
    ASSERT_TRUE(makeFolder(root + "/Data/logs"));
    ASSERT_TRUE(appendToFile(root + "/Data/Logs/log.txt", bytesOf("one ")));
    ASSERT_TRUE(appendToFile(root + "/Data/Logs/LOG.txt", bytesOf("two")));
    EXPECT_EQ(textOf("Data/Logs/log.txt"), "one two");
    ASSERT_TRUE(deleteFile(root + "/Data/Logs/Log.TXT"));
    EXPECT_FALSE(isRegularFile(root + "/Data/Logs/log.txt"));
    EXPECT_FALSE(deleteFile(root + "/Data/Logs/log.txt"));
}

TEST_F(Files, ListsTheFilesOfAPattern) {
    for (const char* name : {"b.PANEL", "A.panel", "c.panel", "c.panels", "panel", ".panel"})
        std::ofstream(root + "/" + name) << "";
    fs::create_directory(root + "/folder.panel");
    const std::vector<std::string> panels{".panel", "A.panel", "b.PANEL", "c.panel"};
    EXPECT_EQ(listFiles(root, "*.panel"), panels);
    EXPECT_EQ(listFiles(root, "?.p*l"),
              (std::vector<std::string>{"A.panel", "b.PANEL", "c.panel"}));
    EXPECT_TRUE(listFiles(root + "/missing", "*").empty());
}

} // namespace
} // namespace korvane
