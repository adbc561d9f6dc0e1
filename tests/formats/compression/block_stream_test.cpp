#include "formats/compression/block_stream.h"

#include <gtest/gtest.h>

using namespace korvane;

TEST(BlockStream, ReadsBackWhatWasWritten) {
    BlockStream stream;
    writeBlockStreamU8(stream, 0xAB);
    writeBlockStreamU16(stream, 0xFFFE);
    writeBlockStreamU32(stream, 0x12345678);
    EXPECT_EQ(stream.bytes, (Bytes{0xAB, 0xFE, 0xFF, 0x78, 0x56, 0x34, 0x12}));
    writeBlockStreamF32(stream, -1.5f);
    writeBlockStreamString(stream, "Box");
    writeBlockStreamString(stream, "");
    writeBlockStreamBytes(stream, Bytes(10000, 7));

    BlockStreamReader reader{stream.bytes};
    EXPECT_EQ(readBlockStreamU8(reader), 0xAB);
    EXPECT_EQ(readBlockStreamU16(reader), 0xFFFE);
    EXPECT_EQ(readBlockStreamU32(reader), 0x12345678u);
    EXPECT_EQ(readBlockStreamF32(reader), -1.5f);
    EXPECT_EQ(readBlockStreamString(reader), "Box");
    EXPECT_EQ(readBlockStreamString(reader), "");
    EXPECT_EQ(readBlockStreamBytes(reader, 10000).size(), 10000u);
    EXPECT_EQ(reader.left(), 0u);
    EXPECT_FALSE(reader.failed);

    BlockStreamReader again{ByteView(stream.bytes).subspan(3)};
    EXPECT_EQ(readBlockStreamU32BigEndian(again), 0x78563412u);
}

// A cut file must not give half a value, nor values of a later field in the place of the lost one.
TEST(BlockStream, GivesNothingAfterTheFirstValueThatDoesNotFit) {
    const Bytes bytes{1, 2, 3, 'n', 'o', 'e', 'n', 'd'};
    BlockStreamReader reader{bytes, 5};
    EXPECT_EQ(readBlockStreamU32(reader), 0u);
    EXPECT_TRUE(reader.failed);
    EXPECT_EQ(readBlockStreamU8(reader), 0);
    EXPECT_TRUE(readBlockStreamBytes(reader, 0).empty());

    BlockStreamReader text{bytes, 3};
    EXPECT_EQ(readBlockStreamString(text), "");
    EXPECT_TRUE(text.failed);
}

TEST(BlockStream, RefusesCountsThatTheBytesLeftCannotHold) {
    BlockStream stream;
    writeBlockStreamU32(stream, 3);
    writeBlockStreamBytes(stream, Bytes(36));
    struct Case {
        size_t recordSize;
        uint32_t limit, count;
    };
    for (const Case& c :
         {Case{12, 3, 3}, Case{12, 2, 0}, Case{13, 3, 0}, Case{SIZE_MAX / 4, 3, 0}}) {
        BlockStreamReader reader{stream.bytes};
        EXPECT_EQ(readBlockStreamCount(reader, c.recordSize, c.limit), c.count) << c.recordSize;
        EXPECT_EQ(reader.failed, c.count == 0) << c.recordSize;
    }
}
