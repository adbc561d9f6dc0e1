#include "app/plugin_modules.h"

#include <algorithm>
#include <csignal>

#include "app/commands.h"
#include "core/object_stream.h"
#include "editing/picture_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/file_at_work.h"
#include "modeller.h"
#include "modelling/primitives.h"

namespace korvane {
namespace {

// The build puts them beside the test program.
std::filesystem::path builtModule(const std::string& name) {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path() /
           ("lib" + name + "_module.so");
}

struct PluginModules : Modeller {
    void SetUp() override {
        Modeller::SetUp();
        std::filesystem::copy(builtModule("sample"), "modules/sample.so");
        ASSERT_TRUE(writeFile("modules/broken.so", Bytes(100, 7)));
        EXPECT_EQ(scanPluginModules(folder + "/modules").size(), 1u);
        ASSERT_EQ(listedModuleNames(), std::vector<std::string>{"Bump Map"});
    }

    static BlockStream wordsOf(std::initializer_list<uint32_t> words) {
        BlockStream stream;
        for (const uint32_t word : words) writeBlockStreamU32(stream, word);
        return stream;
    }

    static void runWithAnswer(const BlockStream& answer) {
        ASSERT_TRUE(writeFile("answer", answer.bytes));
        runPluginModule(*findModuleByName("Bump Map"), 0);
    }
};

TEST_F(PluginModules, ChangeTheChosenTextureOfAnySize) {
    user.expectMessage("needs a texture");
    runListedModule(0);

    ASSERT_TRUE(takePicture(3, {.pixels = Bytes(2048 * 2048 * 4, 55),
                                .width = 2048,
                                .height = 2048,
                                .hasAlpha = true,
                                .damage = {}}));
    user.expect("Textures", [](OpenDialog& dialog) {
        EXPECT_FALSE(dialog.enabled(1089)) << "no module makes trees";
        dialog.choose(1026, 1);
        dialog.press("Edit bump");
        dialog.press("Ok");
    });
    runCommand(CommandId::textureModifier);
    const Bytes& pixels = theScene.textureSlots[3].pixels;
    EXPECT_EQ(Bytes(pixels.end() - 4, pixels.end()), (Bytes{200, 200, 200, 55}));
}

TEST_F(PluginModules, HandOverBumpMapsAndMeshes) {
    runWithAnswer(wordsOf({256, 0, 0, 3, 1, 0, 0, 0x00302010}));
    EXPECT_EQ(theScene.bumpMapSlots[0].pixels, (Bytes{0x10, 0x10, 0x20, 0x30}));

    BlockStream content = wordsOf({0, 0}), answer = wordsOf({64});
    ASSERT_TRUE(writeObjectStream(buildTexturedBoxMesh(1, 2, 3), content));
    writePackedBlock(answer, content.bytes);
    runWithAnswer(answer);
    ASSERT_TRUE(currentObject());
    EXPECT_EQ(currentObject()->faceCount(), 12u);
    runCommand(CommandId::undo);
    EXPECT_TRUE(theScene.worldObjects.empty());
}

// The example for whoever writes a module that makes a mesh.
TEST_F(PluginModules, ThePyramidIsARoomWithSharpEdges) {
    std::filesystem::copy(builtModule("pyramid"), "modules/pyramid.so");
    scanPluginModules(folder + "/modules");
    runPluginModule(*findModuleByName("Pyramid"), 0);
    ASSERT_TRUE(currentObject());
    const Object& pyramid = *currentObject();
    EXPECT_EQ(pyramid.name, "PYRAMID");
    ASSERT_EQ(pyramid.faceCount(), 6u);
    for (const Face& face : pyramid.faces) {
        const Vec3 inwards = Vec3{0, -1, 0} - pyramid.corner(face, 0).localPosition;
        EXPECT_GT(dotVec3(face.normal, inwards), 0);
    }
}

TEST_F(PluginModules, HearOfTheEndOfTheProgramOnlyWhileTheyRun) {
    endPluginModules();
    EXPECT_FALSE(isRegularFile("ended"));
    const auto handler = std::signal(SIGUSR1, [](int) { endPluginModules(); });
    runWithAnswer(wordsOf({1, 0}));
    std::signal(SIGUSR1, handler);
    EXPECT_TRUE(isRegularFile("ended"));
}

// One bad file in a shared folder must not stop a whole team.
TEST_F(PluginModules, OneThatEndsTheStartIsLeftOutUntilItChanges) {
    const std::string path = folder + "/modules/sample.so";
    EXPECT_EXIT(
        {
            const FileAtWork note(path, FileWork::starts);
            std::_Exit(0);
        },
        testing::ExitedWithCode(0), "");
    for (int start = 0; start < 2; ++start) {
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "sample.so: the program ended",
                            scanPluginModules(folder + "/modules")[1]);
        EXPECT_FALSE(findModuleByName("Bump Map"));
    }
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now());
    EXPECT_EQ(scanPluginModules(folder + "/modules").size(), 1u);
    EXPECT_TRUE(findModuleByName("Bump Map"));
}

// The program that ends is a process of its own: a fork of this one would share its signals and
// wait for threads that it does not have.
TEST_F(PluginModules, OneThatNeverComesBackIsEndedByASignalAndNamedByTheNextStart) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const std::string temporary = std::filesystem::temp_directory_path();
    const std::string other = folder + "/other";
    std::filesystem::create_directory(other);
    setenv("TMPDIR", other.c_str(), 1); // there it makes its folders
    const auto runForever = [] {
        runCommand(CommandId::createCube);
        runWithAnswer(wordsOf({2, 0}));
    };
    EXPECT_EXIT(runForever(), testing::ExitedWithCode(EXIT_FAILURE), "");
    setenv("TMPDIR", temporary.c_str(), 1);

    const std::vector<std::string> made = listFolders(other);
    const auto ended = std::ranges::find_if(made, [&](const std::string& name) {
        return isRegularFile(other + '/' + name + "/ended");
    });
    ASSERT_NE(ended, made.end());
    setenv("KORVANE_FOLDER", (other + '/' + *ended).c_str(), 1);
    EXPECT_EQ(listFiles(programFolder() + "/bak", "*.hov").size(), 1u);
    EXPECT_EQ(takeInterruptedFiles(), std::vector<std::string>{"sample.so"});
    EXPECT_TRUE(takeInterruptedFiles().empty());
    setenv("KORVANE_FOLDER", folder.c_str(), 1);
}

TEST_F(PluginModules, WrongAnswersChangeNothing) {
    const Bytes before = theScene.textureSlots[0].pixels;
    for (const BlockStream& answer :
         {wordsOf({128, 0, 128, 2, 2}), wordsOf({128, 0, 0xFFFFFFFF, 2, 2}),
          wordsOf({128, 0, 0, 4096, 4096}), wordsOf({128, 0, 0, 0, 2}), wordsOf({256, 0, 9, 2, 2}),
          wordsOf({64, 20, 500, 0xFFFFFFFF})}) {
        user.expectMessage("Bump Map");
        runWithAnswer(answer);
    }
    std::filesystem::remove("modules/sample.so");
    user.expectMessage("sample.so");
    runWithAnswer({});
    EXPECT_EQ(theScene.textureSlots[0].pixels, before);
    EXPECT_FALSE(theScene.bumpMapSlots[9].used);
    EXPECT_TRUE(theScene.worldObjects.empty());
}

} // namespace
} // namespace korvane
