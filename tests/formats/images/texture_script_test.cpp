#include "formats/images/texture_script.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "formats/images/png.h"
#include "platform/files.h"
#include "support/page_scripts.h"

using namespace korvane;

namespace {

PixelImage run(const std::string& script, const PixelImage& base = {}) {
    const auto result = runTextureGenScript(script, base);
    EXPECT_TRUE(result.ok()) << result.reason();
    if (!result) return {};
    EXPECT_TRUE(result->warnings.empty()) << result->warnings.front();
    return result->image;
}

// A grey picture with one bright row.
PixelImage rowPicture(uint32_t side, uint32_t row) {
    PixelImage image;
    image.width = image.height = side;
    image.grey = true;
    image.pixels.assign(size_t(side) * side, 0);
    for (uint32_t x = 0; x < side; ++x) image.pixels[row * side + x] = 255;
    return image;
}

} // namespace

TEST(TextureScript, MapsLayersThroughGradients) {
    const PixelImage image = run("FORMAT (4, 2)\n"
                                 "GRADIANT 1 DEGRADE (0,0,0) (255,255,255)\n"
                                 "GRADIANT 2 DEGRADE (200,100,50) (200,100,50)\n"
                                 "MASK of 3\n"
                                 "RESULT mask 0 image 2 gradiant 2\n"
                                 "END\nFORMAT (9,9)\n");
    ASSERT_EQ(image.pixels.size(), 32u);
    for (size_t i = 0; i < 32; i += 4)
        EXPECT_EQ(Bytes(&image.pixels[i], &image.pixels[i] + 4), (Bytes{200, 100, 50, 255}));

    PixelImage grey = rowPicture(1, 0);
    grey.pixels = {128};
    EXPECT_EQ(run("FORMAT (3,3)\nGRADIANT 1 DEGRADE (0,0,0) (255,255,255)\n"
                  "MASK = 2\nRESULT = 0 = 1 = 1\n",
                  grey)
                  .pixels[0],
              127);
    EXPECT_EQ(run("FORMAT (4,4)\n").pixels, Bytes(64, 0));
    const auto onThird = runTextureGenScript("FORMAT (3,3)\n"
                                             "GRADIANT 1 DEGRADE (0,0,0) (255,255,255)\n"
                                             "MASK = 2\nRESULT = 0 = 3 = 1\n",
                                             nullptr, nullptr, &grey, nullptr);
    EXPECT_EQ(onThird->image.pixels[0], 127);
}

// The painted row throws its shadow ten rows lower, also across the edge: else a wall of bricks has
// a bright joint wherever the texture begins anew.
TEST(TextureScript, ShadowsFallOnWhatWasPaintedBefore) {
    for (const uint32_t row : {0u, 12u}) {
        const PixelImage image = run("FORMAT (16,16)\n"
                                     "GRADIANT 1 DEGRADE (255,255,255) (255,255,255)\n"
                                     "GRADIANT 2 DEGRADE (9,9,9) (9,9,9)\n"
                                     "MASK = 1\n"
                                     "RESULT = 0 = 2 = 1\n"
                                     "RESULT = 255 = 2 = 2 SHADOW\n",
                                     rowPicture(16, row));
        const auto below = [&](uint32_t y) { return int(image.pixels[64 * ((row + y) % 16)]); };
        EXPECT_EQ(below(0), 9);
        EXPECT_EQ(below(8), 255);
        EXPECT_LT(below(9), 255);
        EXPECT_LT(below(10), below(9));
        EXPECT_EQ(below(12), 255);
    }
}

TEST(TextureScript, SofteningWrapsAround) {
    Bytes channel(20, 0);
    channel[0] = 255;
    smoothChannelWrapped(channel, 5, 4);
    EXPECT_EQ(channel,
              (Bytes{51, 34, 0, 0, 34, 34, 17, 0, 0, 17, 0, 0, 0, 0, 0, 34, 17, 0, 0, 17}));
}

TEST(TextureScript, EachPatternDrawsSomething) {
    const std::string start =
        "FORMAT (64,64)\nGRADIANT 1 DEGRADE (0,0,0) (255,255,255)\nMASK = 4\n";
    for (const char* pattern :
         {"BOIS", "RANDOM 256", "RAIN 200 30", "RAINX 200 30", "RANDOM 9\nIMAGE 2 IMAGE 2 ADD",
          "RANDOM 256\nIMAGE 2 IMAGE 2 MUL\nIMAGE 2 SMOOTH", "RANDOM 200\nGRADIANT 1 RANDOMIZE"}) {
        const std::string script = start + "IMAGE 2 " + pattern + "\nRESULT = 0 = 2 = 1 BEVEL\n";
        const PixelImage image = run(script);
        Bytes sorted = image.pixels;
        std::sort(sorted.begin(), sorted.end());
        EXPECT_GT(std::unique(sorted.begin(), sorted.end()) - sorted.begin(), 5) << pattern;
        EXPECT_EQ(run(script).pixels, image.pixels) << "the same again: " << pattern;
    }
    EXPECT_EQ(run("FORMAT (8,8)\nIMAGE 1 RANDOM 0\nIMAGE 1 RAIN 0 5\n").pixels, Bytes(256, 0));
}

TEST(TextureScript, TellsTheLineOfWhatCannotBe) {
    for (const auto& [line, reason] : std::vector<std::pair<const char*, const char*>>{
             {"FORMAT (0,5)", "line 2: a texture has 1 to 4096 pixels a side"},
             {"FORMAT (100000,100000)", "line 2: a texture has 1 to 4096 pixels a side"},
             {"FORMAT 8 8", "line 2: the size stands in parentheses: FORMAT (256,256)"},
             {"IMAGE 5 BOIS", "line 2: layers 1 to 4 exist, not \"5\""},
             {"MASK = x", "line 2: layers 1 to 4 exist, not \"x\""},
             {"GRADIANT 9 RANDOMIZE", "line 2: gradients 1 to 8 exist, not \"9\""},
             {"IMAGE 1 RAIN 5 2000000000", "line 2: too many drops"}}) {
        const auto result = runTextureGenScript("FORMAT (8,8)\n" + std::string(line), {});
        EXPECT_FALSE(result.ok()) << line;
        EXPECT_EQ(result.reason(), reason);
    }
    EXPECT_EQ(runTextureGenScript("IMAGE 1 BOIS\n", {}).reason(), "line 1: FORMAT must come first");
    EXPECT_EQ(runTextureGenScript("END\n", {}).reason(), "the script has no FORMAT");
    const auto unknown = runTextureGenScript("FORMAT (2,2)\n\nGRADIENT 1 RANDOMIZE\n", {});
    ASSERT_TRUE(unknown.ok());
    EXPECT_EQ(unknown->warnings,
              (std::vector<std::string>{"line 3: unknown command \"GRADIENT\""}));
}

// Who writes a script mends all of it before the next try.
TEST(TextureScript, TellsAllFaultsAtOnce) {
    const std::string gradient = "GRADIANT 1 DEGRADE (80,150,1700) (9,9,9)\n",
                      script = "FORMAT (4,4)\n" + gradient +
                               "MASK 1\nWOOD 2\nIMAGE 9 SMOOTH\nIMAGE 2 RANDOM\n"
                               "RESULT mask 999 image 2 gradiant 1 BEVLE SHADOW SHADOWS\n";
    EXPECT_EQ(runTextureGenScript(script, {}).reason(),
              "line 2: a colour has 0 to 255, not 1700\n"
              "line 3: a word is missing, as in MASK of 1\n"
              "line 4: unknown command \"WOOD\"\n"
              "line 5: layers 1 to 4 exist, not \"9\"\n"
              "line 6: a word is missing, as in IMAGE 1 RANDOM 256\n"
              "line 7: a mask has 0 to 255, not 999\n"
              "line 7: unknown effect \"BEVLE\"\n"
              "line 7: unknown effect \"SHADOWS\"");
    EXPECT_EQ(runTextureGenScript("FORMAT 4 4\nIMAGE 1 BOIS\nIMAGE 1 WOOD\n", {}).reason(),
              "line 1: the size stands in parentheses: FORMAT (256,256)\n"
              "line 3: unknown command \"WOOD\"");
    EXPECT_EQ(runTextureGenScript("FORMATT (4,4)\n", {}).reason(),
              "line 1: unknown command \"FORMATT\"\nthe script has no FORMAT");
    EXPECT_EQ(runTextureGenScript("FORMAT (4,4)\n" + gradient, {})->warnings.size(), 1u)
        << "it paints all the same";
}

// Those that come with the program, one of which is the example of the help page.
TEST(TextureScript, TheExamplesPaintSomethingAndAreTheHelpPages) {
    const std::string folder = programFolder() + "/textures/scripts/";
    const std::vector<std::string> names = listFiles(folder, "*.tx");
    ASSERT_EQ(names.size(), 2u);
    for (const std::string& name : names) {
        const auto made = loadTextureGenScript(folder + name);
        ASSERT_TRUE(made.ok()) << made.reason();
        EXPECT_EQ(made->warnings, std::vector<std::string>()) << name;
        const Bytes& pixels = made->image.pixels;
        EXPECT_GT(std::set<uint8_t>(pixels.begin(), pixels.end()).size(), 50u) << name;
    }
    const auto shown = scriptsOfPage(programFolder() + "/Tutoriaux/texture_scripts.html");
    const auto wood = readFile(folder + "wood_script.tx");
    ASSERT_TRUE(shown.size() == 1 && wood.ok());
    EXPECT_PRED_FORMAT2(testing::IsSubstring, shown[0].substr(1),
                        std::string(wood->begin(), wood->end()));
}

TEST(TextureScript, ReadsTheFileAndItsPicture) {
    const std::string folder = testing::TempDir() + "texture_script/";
    ASSERT_TRUE(makeFolder(folder).ok());
    ASSERT_TRUE(writePngFile(PngFilter::none, rowPicture(2, 1), folder + "base.png").ok());
    const std::string text = "TEXTURE base.png\r\n\tFORMAT (4,4)\r\n"
                             "GRADIANT 1 DEGRADE (0,0,0) (255,255,255)\r\nMASK = 2\r\n"
                             "RESULT = 0 = 1 = 1\r\n E N D\r\nRESULT = 0 = 9 = 1\r\n";
    const auto write = [&](std::string script) {
        return writeFile(folder + "a.tx", Bytes(script.begin(), script.end())).ok();
    };
    ASSERT_TRUE(write(text));
    const auto result = loadTextureGenScript(folder + "a.tx");
    ASSERT_TRUE(result.ok()) << result.reason();
    EXPECT_EQ(result->image.pixels[4 * 4 * 1], 0);
    EXPECT_EQ(result->image.pixels[4 * 4 * 2], 254);
    EXPECT_EQ(runTextureGenScript(result->script, rowPicture(2, 1))->image.pixels,
              result->image.pixels);

    ASSERT_TRUE(write("TEXTURE none\r\nFORMAT (2,2)\r\n"));
    const auto without = loadTextureGenScript(folder + "a.tx");
    ASSERT_TRUE(without.ok()) << without.reason();
    EXPECT_EQ(without->warnings, (std::vector<std::string>{"the last line, END, is missing"}));
    ASSERT_TRUE(write("\r\nTEXTURE\r\nmissing.png\r\nFORMAT (2,2)\r\nWOOD\r\nEND\r\n"));
    const auto unfilled = loadTextureGenScript(folder + "a.tx");
    ASSERT_TRUE(unfilled.ok()) << unfilled.reason();
    ASSERT_EQ(unfilled->warnings.size(), 2u);
    EXPECT_EQ(unfilled->warnings[0], "line 5: unknown command \"WOOD\"");
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "missing.png", unfilled->warnings[1]);
    EXPECT_FALSE(loadTextureGenScript(folder + "none.tx").ok());
}
