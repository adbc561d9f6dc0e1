#include "formats/images/tga.h"

#include <gtest/gtest.h>

#include "formats/compression/block_stream.h"

using namespace korvane;

namespace {

struct TgaHeader {
    uint8_t identificationSize = 0, hasColourMap = 0, type = 2;
    uint8_t colourMapEntries = 0, colourMapBits = 0;
    int16_t width = 2, height = 2;
    uint8_t bits = 24, descriptor = 0;
};

Bytes tga(const TgaHeader& h, const Bytes& rest) {
    BlockStream file;
    for (const uint8_t byte : {h.identificationSize, h.hasColourMap, h.type})
        writeBlockStreamU8(file, byte);
    writeBlockStreamU16(file, 0);
    writeBlockStreamU16(file, h.colourMapEntries);
    writeBlockStreamU8(file, h.colourMapBits);
    writeBlockStreamU32(file, 0);
    writeBlockStreamU16(file, uint16_t(h.width));
    writeBlockStreamU16(file, uint16_t(h.height));
    writeBlockStreamU8(file, h.bits);
    writeBlockStreamU8(file, h.descriptor);
    writeBlockStreamBytes(file, rest);
    return file.bytes;
}

constexpr uint8_t topRowFirst = 32, rightPixelFirst = 16;

} // namespace

TEST(Tga, ReadsPixelsOfEveryKind) {
    TgaHeader colours, topFirst, rightFirst, withAlpha, grey, withExtras;
    topFirst.descriptor = topRowFirst;
    rightFirst.descriptor = rightPixelFirst;
    withAlpha.bits = 32;
    withAlpha.height = 1;
    grey.type = 3;
    grey.bits = 8;
    withExtras.height = 1;
    withExtras.identificationSize = 3;
    withExtras.hasColourMap = 1;
    withExtras.colourMapEntries = 2;
    withExtras.colourMapBits = 15;
    const Bytes rows = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12};
    struct Case {
        std::string what;
        Bytes file, pixels;
    };
    for (const Case& c : std::vector<Case>{
             {"24 bits",
              tga(colours, rows),
              {3, 2, 1, 128, 6, 5, 4, 128, 9, 8, 7, 128, 12, 11, 10, 128}},
             {"the top row first",
              tga(topFirst, rows),
              {9, 8, 7, 128, 12, 11, 10, 128, 3, 2, 1, 128, 6, 5, 4, 128}},
             {"the right pixel first",
              tga(rightFirst, rows),
              {6, 5, 4, 128, 3, 2, 1, 128, 12, 11, 10, 128, 9, 8, 7, 128}},
             {"32 bits", tga(withAlpha, rows), {3, 2, 1, 4, 7, 6, 5, 8}},
             {"one clear pixel",
              tga(withAlpha, {1, 2, 3, 0, 5, 6, 7, 8}),
              {3, 2, 1, 0, 7, 6, 5, 8}},
             {"a fourth byte that is never used",
              tga(withAlpha, {1, 2, 3, 0, 5, 6, 7, 0}),
              {3, 2, 1, 128, 7, 6, 5, 128}},
             {"grey", tga(grey, rows), {1, 2, 3, 4}},
             {"a text and a colour map before the pixels",
              tga(withExtras, {'t', 'x', 't', 0, 0, 0, 0, 1, 2, 3, 4, 5, 6}),
              {3, 2, 1, 128, 6, 5, 4, 128}},
         }) {
        const auto read = decodeTgaFromMemory(c.file, AlphaRule::value128);
        ASSERT_TRUE(read.ok()) << c.what << ": " << read.reason();
        EXPECT_EQ(read->pixels, c.pixels) << c.what;
    }
}

TEST(Tga, RefusesWhatItCannotShow) {
    TgaHeader packed, negative, empty, sixteenBits, colourMapped;
    packed.type = 10;
    negative.width = -2;
    empty.height = 0;
    sixteenBits.bits = 16;
    colourMapped.type = 1;
    struct Case {
        std::string what;
        Bytes file;
    };
    for (const Case& c : std::vector<Case>{
             {"run-length coded", tga(packed, Bytes(100))},
             {"a negative width", tga(negative, Bytes(100))},
             {"no rows", tga(empty, Bytes(100))},
             {"16 bits a pixel", tga(sixteenBits, Bytes(100))},
             {"a palette picture", tga(colourMapped, Bytes(100))},
             {"a missing byte", tga({}, Bytes(11))},
             {"a cut header", Bytes(17, 2)},
         }) {
        EXPECT_FALSE(decodeTgaFromMemory(c.file).ok()) << c.what;
    }
}
