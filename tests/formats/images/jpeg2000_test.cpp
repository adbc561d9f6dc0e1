#include "formats/images/jpeg2000.h"

#include <random>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "random_pixels.h"
#include "support/fixtures.h"

using namespace korvane;

namespace {

Bytes codestreamOf(const PixelImage& image, uint32_t rate = 0) {
    BlockStream stream;
    EXPECT_TRUE(writeJpeg2000Chunk(stream, image, rate).ok());
    return Bytes(stream.bytes.begin() + 4, stream.bytes.end());
}

// Puts big-endian numbers over the codestream's header.
Bytes withNumber(Bytes codestream, size_t offset, uint32_t value) {
    for (size_t i = 0; i < 4; ++i) codestream[offset + i] = uint8_t(value >> (24 - 8 * i));
    return codestream;
}

} // namespace

// A picture that cannot be packed would leave the scene file unreadable behind it.
TEST(Jpeg2000, PacksPicturesOfAnySize) {
    std::mt19937 random(9);
    for (const uint32_t width : {1, 2, 3, 7, 31, 32, 33, 150})
        for (const uint32_t height : {1, 2, 5, 16, 31, 64, 130})
            for (const bool grey : {true, false})
                for (const bool hasAlpha : {false, !grey}) {
                    const auto image = randomImage(width, height, grey, hasAlpha, random);
                    const auto read = decodeJpeg2000FromMemory(codestreamOf(image));
                    ASSERT_TRUE(read.ok()) << read.reason();
                    EXPECT_EQ(read->width, width);
                    EXPECT_EQ(read->height, height);
                    EXPECT_EQ(read->grey, grey);
                    EXPECT_EQ(read->hasAlpha, hasAlpha);
                    EXPECT_EQ(read->pixels, image.pixels) << width << " x " << height;
                }
}

TEST(Jpeg2000, KeepsToItsBudget) {
    std::mt19937 random(10);
    for (const bool grey : {false, true}) {
        PixelImage image = randomImage(800, 600, grey, false, random);
        for (uint8_t& value : image.pixels) value = uint8_t(random());
        for (const uint32_t rate : {5, 15, 25}) {
            const size_t budget = 800 * 600 * 3 * rate / 100,
                         size = codestreamOf(image, rate).size();
            EXPECT_LE(size, budget);
            EXPECT_GT(size, budget * 9 / 10);
        }
    }
}

TEST(Jpeg2000, StandsBehindAChunkWhateverItHolds) {
    std::mt19937 random(11);
    const PixelImage image = randomImage(20, 10, false, false, random);
    BlockStream stream;
    const auto add = [&](const Bytes& content) {
        writeBlockStreamU32(stream, uint32_t(content.size()));
        writeBlockStreamBytes(stream, content);
    };
    add({1}); // how scene files say "no picture"
    const Bytes whole = codestreamOf(image);
    add(Bytes(whole.begin(), whole.begin() + whole.size() / 2));
    ASSERT_TRUE(writeJpeg2000Chunk(stream, image, 0).ok());
    writeBlockStreamU32(stream, 1234);

    BlockStreamReader reader{stream.bytes};
    const auto none = readJpeg2000Chunk(reader);
    ASSERT_TRUE(none.ok());
    EXPECT_TRUE(none->pixels.empty());
    EXPECT_FALSE(readJpeg2000Chunk(reader).ok());
    const auto read = readJpeg2000Chunk(reader);
    ASSERT_TRUE(read.ok());
    EXPECT_EQ(read->pixels, image.pixels);
    EXPECT_EQ(readBlockStreamU32(reader), 1234u);
    EXPECT_FALSE(readJpeg2000Chunk(reader).ok());
}

TEST(Jpeg2000, FindsThePictureInsideOtherData) {
    std::mt19937 random(12);
    const PixelImage image = randomImage(9, 9, false, true, random);
    Bytes file = codestreamOf(image);
    file.insert(file.begin(), {'b', 'o', 'x'});
    const std::string path = testing::TempDir() + "picture.jp2";
    ASSERT_TRUE(writeFile(path, file).ok());
    const auto read = readJpeg2000File(path);
    ASSERT_TRUE(read.ok()) << read.reason();
    EXPECT_EQ(read->pixels, image.pixels);

    ASSERT_TRUE(writeFile(path, Bytes(100)).ok());
    EXPECT_NE(readJpeg2000File(path).reason().find(path), std::string::npos);
    EXPECT_TRUE(deleteFile(path).ok());
}

// Photographs keep their colour differences at half the size.
TEST(Jpeg2000, ReadsComponentsOfDifferentSizes) {
    const auto read = readJpeg2000File(fixture("half_size_colours.j2k"));
    ASSERT_TRUE(read.ok()) << read.reason();
    ASSERT_EQ(read->width, 16u);
    ASSERT_EQ(read->height, 10u);
    for (size_t i = 0; i < read->pixels.size(); i += 4) {
        const bool left = i / 4 % 16 < 8;
        EXPECT_NEAR(read->pixels[i], left ? 200 : 30, 2);
        EXPECT_NEAR(read->pixels[i + 1], 30, 2);
        EXPECT_NEAR(read->pixels[i + 2], left ? 30 : 200, 2);
    }
}

TEST(Jpeg2000, ReadsSignedSamplesOfMoreThanEightBits) {
    const auto read = readJpeg2000File(fixture("signed_12_bits.j2k"));
    ASSERT_TRUE(read.ok()) << read.reason();
    ASSERT_EQ(read->pixels.size(), 32u);
    for (size_t i = 0; i < 32; ++i) EXPECT_EQ(read->pixels[i], i % 16 * 17);
}

TEST(Jpeg2000, GivesAlphaByTheRule) {
    PixelImage image;
    image.width = 3;
    image.height = 1;
    image.pixels = {0, 0, 0, 255, 3, 3, 3, 255, 255, 0, 255, 255};
    const Bytes codestream = codestreamOf(image);
    for (const auto& [rule, alphas] :
         std::vector<std::pair<AlphaRule, Bytes>>{{AlphaRule::opaque, {255, 255, 255}},
                                                  {AlphaRule::blackIsClear, {0, 0, 255}},
                                                  {AlphaRule::value70, {70, 70, 70}},
                                                  {AlphaRule::defaultAlpha, {255, 255, 255}},
                                                  {AlphaRule::colourKey, {0, 255, 255}}}) {
        const auto read = decodeJpeg2000FromMemory(codestream, rule);
        ASSERT_TRUE(read.ok()) << read.reason();
        EXPECT_EQ((Bytes{read->pixels[3], read->pixels[7], read->pixels[11]}), alphas) << int(rule);
    }
}

TEST(Jpeg2000, RefusesWhatItCannotShow) {
    std::mt19937 random(13);
    const Bytes good = codestreamOf(randomImage(40, 30, false, false, random));
    constexpr size_t right = 8, bottom = 12, tileWidth = 24, components = 38;
    struct Case {
        std::string what;
        Bytes codestream;
    };
    Bytes twoComponents = good;
    twoComponents[components + 3] = 2;
    for (const Case& c : std::vector<Case>{
             {"only the start", Bytes(good.begin(), good.begin() + 4)},
             {"cut in its data", Bytes(good.begin(), good.begin() + good.size() / 2)},
             {"no columns", withNumber(good, right, 0)},
             {"a huge picture", withNumber(withNumber(good, right, 1 << 20), bottom, 1 << 20)},
             {"countless tiles", withNumber(withNumber(good, right, 1 << 20), tileWidth, 1)},
             {"two components", twoComponents},
         }) {
        EXPECT_FALSE(decodeJpeg2000FromMemory(c.codestream).ok()) << c.what;
    }
}
