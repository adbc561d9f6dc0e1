#include "about/page_band.h"

#include <functional>

#include <gtest/gtest.h>

using namespace korvane;

namespace {

constexpr uint32_t paper = 0xFF808080;

PageBand emptyBand(int width, int firstRow, int lastRow) {
    return {width, firstRow, lastRow,
            std::vector<uint32_t>(size_t(lastRow - firstRow) * width, paper)};
}

// Every pixel differs from its neighbours; some are clear.
PixelImage picture(uint32_t width, uint32_t height) {
    PixelImage image;
    image.width = width;
    image.height = height;
    image.pixels.resize(size_t(width) * height * 4);
    for (size_t i = 0; i < image.pixels.size(); i += 4) {
        image.pixels[i] = uint8_t(i * 7 / 4);
        image.pixels[i + 1] = uint8_t(i * 13);
        image.pixels[i + 3] = i % 5 == 0 ? 0 : 255;
    }
    return image;
}

TextRun run(int width, int height) {
    TextRun result{width, height, {}};
    for (int i = 0; i < width * height; ++i) result.coverage.push_back(uint8_t(i * 11));
    return result;
}

} // namespace

// Whatever sticks out of the band is cut off, and the rest stays where it was.
TEST(PageBand, ShowsTheSameRowsWhereverItBeginsAndEnds) {
    const PixelImage image = picture(17, 13);
    const TextRun text = run(17, 13);
    using Draw = std::function<void(PageBand&, int x, int y)>;
    for (const auto& [name, draw] : std::vector<std::pair<const char*, Draw>>{
             {"rectangle", [](auto&band, int x, int y) { fillBandRect(band, x, y, 17, 13, 1); }},
             {"frame", [](auto&band, int x, int y) { drawFramedBox(band, x, y, 17, 13, 1, 2); }},
             {"picture", [&](auto&band, int x, int y) { blitOpaquePixels(band, x, y, image, 1); }},
             {"backdrop",
              [&](auto&band, int x, int y) { blitScaledImage(band, x, y, 20, 15, image); }},
             {"text", [&](auto&band, int x, int y) { blitAlphaRun(band, x, y, text, {9, 9, 9}); }},
             {"italic text", [&](auto&band, int x, int y) {
                  blitItalicRun(band, x, y, text, {9, 9, 9});
              }}})
        for (const int x : {-30, -8, 0, 5, 18, 40})
            for (int y = -20; y <= 30; ++y) {
                PageBand whole = emptyBand(24, -40, 60), part = emptyBand(24, 3, 12);
                draw(whole, x, y);
                draw(part, x, y);
                const std::vector<uint32_t> cut(whole.row(3), whole.row(12));
                ASSERT_EQ(part.pixels, cut) << name << " at " << x << ", " << y;
            }
}

TEST(PageBand, ItalicLettersLeanOnePixelEveryFourRows) {
    TextRun line{1, 16, std::vector<uint8_t>(16, 255)};
    PageBand band = emptyBand(8, 0, 16);
    blitItalicRun(band, 0, 0, line, {});
    const int shifts[] = {5, 4, 4, 4, 4, 3, 3, 3, 3, 2, 2, 2, 2, 1, 1, 1};
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 8; ++x)
            EXPECT_EQ(band.row(y)[x] != paper, x == shifts[y]) << "row " << y << " column " << x;
}

TEST(PageBand, PicturesAreScaledToTheWholeOfTheirPlace) {
    PixelImage image = picture(2, 2);
    PageBand band = emptyBand(8, 0, 4);
    blitScaledImage(band, 0, 0, 8, 4, image);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 8; ++x)
            EXPECT_EQ(band.row(y)[x] & 255, image.pixels[size_t(y / 2 * 2 + x / 4) * 4]);
}
