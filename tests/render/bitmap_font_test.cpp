#include "render/bitmap_font.h"

#include "platform/fonts.h"
#include "render/textures.h"
#include "render_test.h"

namespace korvane {
namespace {

struct FontTest : RenderTest {
    FontTest() {
        const auto built = buildViewFonts(device);
        EXPECT_TRUE(built.ok()) << built.reason();
    }
    ~FontTest() override { trueTypeFont = imageFont = {}; }
};

struct Ink {
    int left = 1000, top = 1000, right = -1, bottom = -1, pixels = 0;
};

Ink inkOf(const std::vector<uint32_t>& drawn, int width) {
    Ink ink;
    for (int i = 0; i < int(drawn.size()); ++i) {
        if (!(drawn[i] & 0xffffff)) continue;
        ink.left = std::min(ink.left, i % width);
        ink.right = std::max(ink.right, i % width);
        ink.top = std::min(ink.top, i / width);
        ink.bottom = std::max(ink.bottom, i / width);
        ++ink.pixels;
    }
    return ink;
}

TEST_F(FontTest, EveryLetterIsItself) {
    // The picture of the image font must not slip by a letter, also behind those without ink.
    for (const BitmapFont* font : {&imageFont, &trueTypeFont}) {
        const auto widthOf = [&](int code) { return font->glyphs[code - firstGlyph].width; };
        EXPECT_LT(widthOf('!'), widthOf('M'));
        EXPECT_LT(widthOf('i'), widthOf('W'));
        EXPECT_NEAR(widthOf('A'), widthOf(0xc0), 1) << "A with an accent";
        EXPECT_NEAR(widthOf('y'), widthOf(0xff), 1) << "the last one";
        EXPECT_NEAR(widthOf('o'), widthOf(0xf6), 1);
        EXPECT_LT(widthOf(0xb0), widthOf(0xb1)) << "degree, plus-minus";
    }
}

TEST_F(FontTest, TextsEndWhereTheirWidthSays) {
    for (const BitmapFont* font : {&imageFont, &trueTypeFont}) {
        const float scale = font == &imageFont ? 2.0f : 0.5f;
        for (const std::string text : {"Hello", "Il 1 mH", "\"\xb0\xc9\""}) {
            begin();
            drawBitmapTextCentered(*font, 100, 50, text, scale, {1, 1, 1, 1});
            const Ink ink = inkOf(picture(), width);
            const float expected = getBitmapTextWidth(*font, text) * scale;
            EXPECT_NEAR(ink.right - ink.left + 1, expected, 3 + font->glyphSpacing) << text;
            EXPECT_NEAR((ink.left + ink.right) / 2.0f, 100, 3) << text;
            EXPECT_GE(ink.top, 50);
            EXPECT_LE(ink.bottom, 50 + font->glyphHeight * scale);
        }
    }
    EXPECT_EQ(getBitmapTextWidth(trueTypeFont, "   "), 3 * trueTypeFont.spaceAdvance);
    EXPECT_EQ(getBitmapTextWidth(imageFont, "   "), 12);
}

// A class that reads "f\u016Br" learns bad spelling.
TEST_F(FontTest, TwoDotsAreTwoAtEachSize) {
    const auto brightness = [](uint32_t colour) { return int(colour & 255); };
    for (const float scale : {0.3f, 0.45f, 0.6f, 1.0f, 1.5f})
        for (const char letter : std::string("\xe4\xf6\xfc\xc4\xd6\xdc\xeb\xef\xff")) {
            begin();
            drawBitmapText(trueTypeFont, 10, 10, {&letter, 1}, scale, {1, 1, 1, 1});
            const std::vector<uint32_t> drawn = picture();
            // The row of the dots is the first bright one.
            bool areTwo = false;
            for (int y = 10; y < 10 + trueTypeFont.glyphHeight * scale / 3 && !areTwo; ++y) {
                int dots = 0;
                bool inDot = false;
                for (int x = 0; x < width; ++x) {
                    const int now = brightness(drawn[y * width + x]);
                    if (now > 150 && !inDot) ++dots;
                    inDot = now > 150 || (inDot && now > 100);
                }
                areTwo = dots == 2;
            }
            EXPECT_TRUE(areTwo) << int(uint8_t(letter)) << " at " << scale;
        }
}

TEST_F(FontTest, ATextIsOneDraw) {
    const int before = device.d3dDevice->counters().draws;
    drawBitmapText(imageFont, 0, 0, "One font, one texture", 1, {});
    EXPECT_EQ(device.d3dDevice->counters().draws, before + 1);
}

TEST(GlyphImages, CutsAtClearColumnsAndStopsAtTheEnd) {
    // Runs of 1, 3 and 2 columns; the last one touches the edge.
    const std::string columns = "..#.###..##";
    PixelImage strip;
    strip.width = static_cast<uint32_t>(columns.size());
    strip.height = 2;
    strip.hasAlpha = true;
    for (uint32_t y = 0; y < strip.height; ++y)
        for (const char column : columns)
            for (const int value : {1, 2, 3, column == '#' && y == 1 ? 40 : 0})
                strip.pixels.push_back(static_cast<uint8_t>(value));
    const GlyphImages images = *cutImageStrip(strip);
    std::vector<int> widths;
    for (int g = 0; g < 5; ++g) widths.push_back(images.glyphs[g].width);
    EXPECT_EQ(widths, (std::vector{1, 3, 2, 0, 0}));
}

TEST(GlyphImages, LettersHaveAShadowAndAnOutline) {
    const std::string font = *fontPath("tahoma.ttf");
    const auto inkOfBar = [&](TrueTypeStripStyle style) {
        const auto images = renderTrueTypeStrip(style, font);
        const GlyphImages::Glyph& bar = images->glyphs['|' - firstGlyph];
        return std::pair(bar.width, images->height);
    };
    TrueTypeStripStyle plain;
    plain.shadowAlpha = 0;
    plain.shadowOffsetX = plain.shadowOffsetY = 0;
    TrueTypeStripStyle cast = plain, outlined = plain;
    cast.shadowAlpha = 150;
    cast.shadowOffsetX = cast.shadowOffsetY = 10;
    outlined.outlinePasses = 4;
    const auto [width, height] = inkOfBar(plain);
    EXPECT_EQ(inkOfBar(cast), std::pair(width + 5, height + 5));
    EXPECT_EQ(inkOfBar(outlined), std::pair(width + 4, height + 4));
    cast.shadowOffsetX = cast.shadowOffsetY = -10;
    EXPECT_EQ(inkOfBar(cast), std::pair(width + 5, height + 5)) << "to the left and above";
    PixelImage grey, none;
    grey.pixels = Bytes(16);
    grey.width = grey.height = 4;
    grey.grey = true;
    for (const PixelImage* fill : {&grey, &none}) {
        plain.fillTexture = fill;
        EXPECT_FALSE(renderTrueTypeStrip(plain, font).ok());
    }
    plain.fillTexture = nullptr;
    outlined.outlinePasses = -1;
    EXPECT_FALSE(renderTrueTypeStrip(outlined, font).ok());
    EXPECT_FALSE(renderTrueTypeStrip(plain, "missing.ttf").ok());
}

TEST_F(RenderTest, FontsMayHaveLettersOfTheirOwn) {
    PixelImage strip;
    strip.width = 12;
    strip.height = 2;
    strip.hasAlpha = true;
    for (int i = 0; i < 24; ++i) // three columns, a gap, and six
        for (int k = 0; k < 4; ++k) strip.pixels.push_back(i % 12 == 3 || i % 12 > 9 ? 0 : 200);
    BitmapFont font;
    const auto widthOf = [&](char letter) { return font.glyphs[letter - firstGlyph].width; };
    ASSERT_TRUE(buildFontFromImageStrip(font, device, 300, "xo", strip).ok());
    for (const auto& [letter, wide] : {std::pair{'x', 3}, {'o', 6}, {'!', 3}, {'z', 3}})
        EXPECT_EQ(widthOf(letter), wide) << letter;

    begin();
    EXPECT_EQ(drawBitmapChar(font, 'o', 10, 10, 2, {1, 0, 0, 1}), 12);
    EXPECT_EQ(pixel(16, 11) & 0xffffff, 0xc80000u);
    EXPECT_EQ(pixel(24, 11) & 0xffffff, 0u);

    // Without letters of its own, it has all from 33 on.
    ASSERT_TRUE(buildFontFromImageStrip(font, device, 300, {}, strip).ok());
    for (const auto& [letter, wide] : {std::pair{'!', 3}, {'"', 6}, {'x', 0}})
        EXPECT_EQ(widthOf(letter), wide) << letter;

    // Whose sides or kind claim more bytes than there are.
    PixelImage grey = strip, tooShort = strip;
    grey.grey = true;
    grey.pixels.resize(24);
    tooShort.pixels.resize(24);
    for (const PixelImage& none : {grey, tooShort})
        EXPECT_FALSE(buildFontFromImageStrip(font, device, 300, "xo", none).ok());
}

} // namespace
} // namespace korvane
