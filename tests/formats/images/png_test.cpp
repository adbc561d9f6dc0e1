#include "formats/images/png.h"

#include <algorithm>
#include <random>

#include <gtest/gtest.h>

#include "formats/images/checksums.h"
#include "other_png_program.h"
#include "platform/files.h"
#include "random_pixels.h"

using namespace korvane;

namespace {

struct Chunk {
    size_t start; // of its length word
    size_t size;
    std::string type;
};

std::vector<Chunk> chunksOf(const Bytes& file) {
    std::vector<Chunk> chunks;
    for (size_t at = 8; at < file.size(); at += 12 + chunks.back().size)
        chunks.push_back(
            {at, size_t(file[at] << 24 | file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3]),
             std::string(&file[at + 4], &file[at + 8])});
    return chunks;
}

// Changes bytes of a chunk, from `offset` in its data on, and makes its checksum right again.
Bytes withBytes(Bytes file, const std::string& type, size_t offset, const Bytes& bytes) {
    for (const Chunk& chunk : chunksOf(file)) {
        if (chunk.type != type) continue;
        std::copy(bytes.begin(), bytes.end(), &file[chunk.start + 8 + offset]);
        const uint32_t crc = crc32(ByteView(file).subspan(chunk.start + 4, 4 + chunk.size));
        for (int i = 0; i < 4; ++i)
            file[chunk.start + 8 + chunk.size + size_t(i)] = uint8_t(crc >> (24 - 8 * i));
        break;
    }
    return file;
}

Bytes cutTo(Bytes file, size_t size) {
    file.resize(size);
    return file;
}

PixelImage onePixel(uint8_t red, uint8_t green, uint8_t blue) {
    PixelImage image;
    image.width = image.height = 1;
    image.pixels = {red, green, blue, 99};
    return image;
}

} // namespace

TEST(Png, OtherProgramsReadWhatWeWrite) {
    std::mt19937 random(5);
    const std::string path = testing::TempDir() + "picture.png";
    for (int round = 0; round < 100; ++round) {
        const uint32_t width = 1 + random() % 130, height = 1 + random() % 90;
        const bool grey = round % 3 == 0, hasAlpha = round % 3 == 1;
        const auto filter = PngFilter(round / 3 % 4);
        const PixelImage image = randomImage(width, height, grey, hasAlpha, random);
        SCOPED_TRACE(std::to_string(width) + " x " + std::to_string(height) + ", filter " +
                     std::to_string(int(filter)));

        // RGB files hold 5, 6 and 5 bits of the three colours.
        Bytes stored = image.pixels, expected = image.pixels;
        if (!grey && !hasAlpha) {
            stored.clear();
            for (size_t i = 0; i < expected.size(); i += 4) {
                expected[i] &= 0xF8;
                expected[i + 1] &= 0xFC;
                expected[i + 2] &= 0xF8;
                stored.insert(stored.end(), &expected[i], &expected[i + 3]);
            }
        }
        ASSERT_TRUE(writePngFile(filter, image, path).ok());
        std::vector<Bytes> files = {*readFile(path)};
        if (grey || hasAlpha) files.push_back(encodePngRgbaToMemory(image));
        if (!grey && !hasAlpha) files.push_back(encodePngRgbToMemory(filter, image));
        for (const Bytes& file : files) {
            EXPECT_EQ(readWithLibpng(file), stored);
            const auto read = decodePngFromMemory(file);
            ASSERT_TRUE(read.ok()) << read.reason();
            EXPECT_EQ(read->pixels, expected);
            EXPECT_EQ(read->grey, grey);
            EXPECT_EQ(read->hasAlpha, hasAlpha);
        }
    }
    EXPECT_TRUE(deleteFile(path).ok());
}

TEST(Png, ReadsWhatOtherProgramsWrite) {
    std::mt19937 random(6);
    for (const int colourType : {PNG_COLOR_TYPE_GRAY, PNG_COLOR_TYPE_RGB, PNG_COLOR_TYPE_PALETTE,
                                 PNG_COLOR_TYPE_RGB_ALPHA}) {
        for (const bool interlaced : {false, true}) {
            for (const auto& [width, height] : std::vector<std::pair<uint32_t, uint32_t>>{
                     {1, 1}, {1, 9}, {2, 1}, {5, 3}, {8, 8}, {9, 17}, {101, 67}}) {
                SCOPED_TRACE("colour type " + std::to_string(colourType) + ", " +
                             std::to_string(width) + " x " + std::to_string(height) +
                             (interlaced ? ", interlaced" : ""));
                const size_t count = size_t(width) * height;
                const size_t channels = colourType == PNG_COLOR_TYPE_RGB         ? 3
                                        : colourType == PNG_COLOR_TYPE_RGB_ALPHA ? 4
                                                                                 : 1;
                const Bytes stored = randomPixels(count * channels, random);
                Bytes expected = stored;
                if (colourType == PNG_COLOR_TYPE_RGB || colourType == PNG_COLOR_TYPE_PALETTE) {
                    expected.clear();
                    for (size_t i = 0; i < stored.size(); i += channels) {
                        const uint8_t* const p = &stored[i];
                        if (colourType == PNG_COLOR_TYPE_RGB)
                            expected.insert(expected.end(), {p[0], p[1], p[2], 255});
                        else
                            expected.insert(expected.end(), {*p, uint8_t(255 - *p), 7, *p});
                    }
                }
                const auto read = decodePngFromMemory(
                    writeWithLibpng(width, height, stored, {colourType, interlaced, 300}));
                ASSERT_TRUE(read.ok()) << read.reason();
                EXPECT_EQ(read->width, width);
                EXPECT_EQ(read->height, height);
                EXPECT_EQ(read->pixels, expected);
                EXPECT_TRUE(read->damage.empty());
            }
        }
    }
}

TEST(Png, GivesAlphaByTheRule) {
    struct Case {
        AlphaRule rule;
        Bytes colour, expected;
    };
    constexpr uint8_t defaultAlpha = 127;
    for (const Case& c : {
             Case{AlphaRule::opaque, {248, 252, 248}, {248, 252, 248, 255}},
             Case{AlphaRule::blackIsClear, {0, 4, 0}, {0, 4, 0, 0}},
             Case{AlphaRule::blackIsClear, {8, 4, 0}, {8, 4, 0, 127}},
             Case{AlphaRule::luminance, {0, 0, 248}, {0, 0, 248, 0}},
             Case{AlphaRule::luminance, {248, 252, 248}, {248, 252, 248, 255}},
             Case{
                 AlphaRule::luminance, {0, 128, 0}, {0, 128, 0, 77}}, // (0.7 * 128/255 - 0.2) * 510
             Case{AlphaRule::value128, {8, 8, 8}, {8, 8, 8, 128}},
             Case{AlphaRule::value70, {8, 8, 8}, {8, 8, 8, 70}},
             Case{AlphaRule::value150, {8, 8, 8}, {8, 8, 8, 150}},
             Case{AlphaRule::defaultAlpha, {8, 8, 8}, {8, 8, 8, 127}},
             Case{AlphaRule::colourKey, {254, 1, 254}, {0, 0, 0, 0}},
             Case{AlphaRule::colourKey, {250, 1, 254}, {250, 1, 254, 127}},
             Case{AlphaRule::colourKey, {0, 0, 0}, {0, 0, 0, 127}},
         }) {
        const auto read =
            decodePngFromMemory(writeWithLibpng(1, 1, c.colour, {}), c.rule, defaultAlpha);
        ASSERT_TRUE(read.ok()) << read.reason();
        EXPECT_EQ(read->pixels, c.expected) << int(c.rule);
    }
}

TEST(Png, OneClearColourMakesAPictureWithTransparency) {
    PngStyle style;
    style.clearLevel = 9;
    const auto colours = decodePngFromMemory(writeWithLibpng(2, 1, {9, 9, 9, 9, 9, 8}, style));
    ASSERT_TRUE(colours.ok()) << colours.reason();
    EXPECT_EQ(colours->pixels, (Bytes{9, 9, 9, 0, 9, 9, 8, 255}));
    EXPECT_TRUE(colours->hasAlpha);

    style.colourType = PNG_COLOR_TYPE_GRAY;
    const auto grey = decodePngFromMemory(writeWithLibpng(2, 1, {9, 200}, style));
    ASSERT_TRUE(grey.ok()) << grey.reason();
    EXPECT_EQ(grey->pixels, (Bytes{9, 9, 9, 0, 200, 200, 200, 255}));
    EXPECT_TRUE(grey->hasAlpha && !grey->grey);
}

// Painting programs name one in many pictures. Opacity must still work on these.
TEST(Png, AClearColourThatNoTexelHasChangesNothing) {
    PngStyle style;
    style.clearLevel = 9;
    for (const auto& [colourType, stored, expected] :
         {std::tuple{PNG_COLOR_TYPE_RGB, Bytes{9, 9, 8}, Bytes{9, 9, 8, 70}},
          {PNG_COLOR_TYPE_GRAY, Bytes{8}, Bytes{8}},
          {PNG_COLOR_TYPE_PALETTE, Bytes{255}, Bytes{255, 0, 7, 255}}}) {
        style.colourType = colourType;
        if (colourType == PNG_COLOR_TYPE_PALETTE) style.clearLevel = -1;
        const auto read =
            decodePngFromMemory(writeWithLibpng(1, 1, stored, style), AlphaRule::value70);
        ASSERT_TRUE(read.ok()) << read.reason();
        EXPECT_EQ(read->pixels, expected);
        EXPECT_FALSE(read->hasAlpha);
    }
}

// Steps would show as rings in the soft light of a still.
TEST(Png, PicturesForPeopleKeepAllColours) {
    const std::string path = testing::TempDir() + "still.png";
    const PixelImage image = onePixel(1, 2, 3);
    for (const auto write : {writePngFile, writePngFileFast}) {
        ASSERT_TRUE(write(PngFilter::up, image, path, PngColours::forPeople).ok());
        EXPECT_EQ(readPngFile(path)->pixels, (Bytes{1, 2, 3, 255}));
    }
    EXPECT_TRUE(deleteFile(path).ok());
}

TEST(Png, PaletteNumbersWithoutAColourAreBlack) {
    PngStyle style;
    style.colourType = PNG_COLOR_TYPE_PALETTE;
    style.paletteSize = 2;
    const auto read = decodePngFromMemory(writeWithLibpng(2, 1, {1, 200}, style));
    ASSERT_TRUE(read.ok()) << read.reason();
    EXPECT_EQ(read->pixels, (Bytes{1, 254, 7, 1, 0, 0, 0, 255}));
}

TEST(Png, RefusesWhatItCannotShow) {
    std::mt19937 random(7);
    const Bytes good = writeWithLibpng(40, 30, randomPixels(3600, random), {});
    const Bytes grey = encodePngRgbaToMemory(randomImage(4, 4, true, false, random));
    Bytes damagedHeader = good, damagedData = good;
    damagedHeader[20] ^= 1;
    damagedData[chunksOf(good).back().start - 40] ^= 1;
    struct Case {
        std::string what;
        Bytes file;
        std::string reason;
    };
    for (const Case& c : std::vector<Case>{
             {"an empty file", {}, "not a PNG"},
             {"another kind of file", Bytes(100, 'x'), "not a PNG"},
             {"a wrong header checksum", damagedHeader, "header"},
             {"16 bits a channel", withBytes(good, "IHDR", 8, {16}), "not 16"},
             {"grey with alpha", withBytes(good, "IHDR", 9, {4}), "grey PNG pictures with alpha"},
             {"an unknown colour type", withBytes(good, "IHDR", 9, {7}), "colour type 7"},
             {"an unknown interlacing", withBytes(good, "IHDR", 12, {2}), "unknown kind"},
             {"no columns", withBytes(good, "IHDR", 0, {0, 0, 0, 0}), "empty"},
             {"sizes that overflow", withBytes(good, "IHDR", 0, Bytes(8, 255)), "too large"},
             {"far more rows than data", withBytes(good, "IHDR", 4, {0, 16, 0, 0}), "missing"},
             {"some more rows than data", withBytes(good, "IHDR", 4, {0, 0, 0, 31}), "cut short"},
             {"no palette", withBytes(grey, "IHDR", 9, {3}), "no palette"},
             {"damaged data", damagedData, "missing or damaged"},
             {"data that is no stream", withBytes(good, "IDAT", 2, Bytes(20, 255)), "damaged"},
             {"a file cut in its data", cutTo(good, good.size() / 2), "missing or damaged"},
         }) {
        const auto read = decodePngFromMemory(c.file);
        ASSERT_FALSE(read.ok()) << c.what;
        EXPECT_NE(read.reason().find(c.reason), std::string::npos)
            << c.what << ": " << read.reason();
    }
}

TEST(Png, KeepsTheRowsBeforeADamagedPart) {
    std::mt19937 random(8);
    Bytes stored(100 * 100 * 3);
    for (uint8_t& value : stored) value = uint8_t(random() | 1);
    Bytes file = writeWithLibpng(100, 100, stored, {PNG_COLOR_TYPE_RGB, false, 1000});
    const auto chunks = chunksOf(file);
    file[chunks[chunks.size() / 2].start + 100] ^= 1;

    const auto read = decodePngFromMemory(file);
    ASSERT_TRUE(read.ok()) << read.reason();
    EXPECT_FALSE(read->damage.empty());
    for (const size_t pixel : {0, 30 * 100, 45 * 100})
        EXPECT_TRUE(
            std::equal(&stored[pixel * 3], &stored[pixel * 3 + 3], &read->pixels[pixel * 4]))
            << pixel;
    EXPECT_EQ(Bytes(&read->pixels[99 * 400], &read->pixels[99 * 400 + 3]), Bytes(3));
}

TEST(Png, TellsWhichFileItCouldNotReadOrWrite) {
    const std::string path = testing::TempDir() + "no-picture.png";
    ASSERT_TRUE(writeFile(path, Bytes(10)).ok());
    EXPECT_NE(readPngFile(path).reason().find(path), std::string::npos);
    EXPECT_TRUE(deleteFile(path).ok());
    EXPECT_NE(readPngFile(path).reason().find(path), std::string::npos);

    const std::string nowhere = testing::TempDir() + "no-folder/picture.png";
    EXPECT_NE(writePngFile(PngFilter::up, onePixel(1, 2, 3), nowhere).reason().find(nowhere),
              std::string::npos);
    PixelImage lacksPixels = onePixel(1, 2, 3);
    lacksPixels.width = 1000;
    EXPECT_FALSE(writePngFile(PngFilter::up, lacksPixels, path).ok());
    EXPECT_FALSE(writePngFileFast(PngFilter::up, PixelImage{}, path).ok());
    EXPECT_FALSE(isRegularFile(path));
}
