#include "formats/compression/packed_buffer.h"

#include "formats/compression/block_stream.h"
#include "formats/compression/deflate.h"
#include "test_streams.h"

using namespace korvane;

namespace {

Bytes text(std::string_view characters) { return Bytes(characters.begin(), characters.end()); }

Bytes packedText(std::string_view magic, const Bytes& content, int32_t sizeError = 0) {
    BlockStream file;
    const Bytes packed = deflateCompress(content);
    writeBlockStreamString(file, magic);
    writeBlockStreamU32(file, static_cast<uint32_t>(content.size() + sizeError));
    writeBlockStreamU32(file, static_cast<uint32_t>(packed.size()));
    writeBlockStreamBytes(file, packed);
    return file.bytes;
}

} // namespace

TEST(PackedBuffer, StoresDifferencesAndRestoresThem) {
    struct Case {
        PackedBuffer (*pack)(ByteView);
        Bytes data, filtered;
    };
    for (const auto& [pack, data, filtered] : {
             Case{packBufferDelta1, {250, 4}, {250, 10}},
             Case{packBufferDelta4, {10, 20, 30, 40, 12, 22, 33, 44}, {10, 20, 30, 40, 2, 2, 3, 4}},
             Case{packBufferDelta3, {1, 2, 3, 0, 4, 3}, {1, 2, 3, 255, 2, 0}},
             Case{packBufferDelta4, {7, 9}, {7, 9}},
             Case{packBufferDelta3, {}, {}},
         }) {
        const PackedBuffer packed = pack(data);
        EXPECT_EQ(*inflateWhole(packed.data, filtered.size()), filtered);
        EXPECT_EQ(*unpackBuffer(packed.data, packed.unpackedSize, packed.mode), data);
    }
    EXPECT_EQ(*unpackBuffer(deflateCompress(Bytes{1, 2, 10, 20}), 4, PackFilter::bytePlanes),
              (Bytes{1, 10, 3, 30}));
}

TEST(PackedBuffer, RefusesWhatNoPackerWrites) {
    const Bytes packed = deflateCompress(Bytes{1, 2, 3});
    EXPECT_FALSE(unpackBuffer(packed, 3, PackFilter::bytePlanes).ok());
    EXPECT_FALSE(unpackBuffer(packed, 3, static_cast<PackFilter>(5)).ok());
    EXPECT_FALSE(unpackBuffer(packed, 4, PackFilter::none).ok());
    EXPECT_FALSE(unpackBuffer(packed, 0xFFFFFFFF, PackFilter::none).ok());
}

TEST(PackedText, IsReadLikePlainText) {
    EXPECT_EQ(*unpackTextFile(text("xof")), text("xof\n"));
    EXPECT_EQ(*unpackTextFile({}), text("\n"));
    EXPECT_EQ(*unpackTextFile(text("zzz top")), text("zzz top\n"));
    EXPECT_EQ(*unpackTextFile(packedText("zzz", text("hello"))), text("hello\n"));
    EXPECT_EQ(*unpackTextFile(packedText("zzw", Bytes{'a', 2, 'b', 2})), text("abcd\n"));
    Bytes cut = packedText("zzz", text("hello"));
    cut.pop_back();
    EXPECT_FALSE(unpackTextFile(cut).ok());
    EXPECT_FALSE(unpackTextFile(text(std::string_view("zzw\0\1", 5))).ok());
    EXPECT_FALSE(unpackTextFile(packedText("zzz", text("hello"), 1)).ok());
}

TEST(PackedBlock, StandsBehindItselfAfterReading) {
    std::mt19937 random(1);
    const Bytes content = randomData(random, 5000);
    BlockStream file;
    writePackedBlock(file, content);
    writePackedBlock(file, {}); // still has two packed bytes
    writePackedBlockFast(file, content);
    writeBlockStreamU8(file, 77);

    BlockStreamReader reader{file.bytes};
    EXPECT_EQ(*unpackObjectBlock(reader), content);
    EXPECT_EQ(*unpackObjectBlock(reader), Bytes());
    EXPECT_EQ(*unpackObjectBlock(reader), content);
    EXPECT_EQ(readBlockStreamU8(reader), 77);
}

TEST(PackedBlock, RefusesSizesThatCannotBe) {
    const Bytes packed = deflateCompress(Bytes(100));
    struct Case {
        const char* what;
        uint32_t packedSize, unpackedSize;
    };
    const auto size = static_cast<uint32_t>(packed.size());
    for (const auto& [what, packedSize, unpackedSize] : {
             Case{"more packed bytes than there are", size + 1, 100},
             Case{"content made of nothing", 0, 100},
             Case{"more content than the stream has", size, 101},
             Case{"a claim of 4 GB", size, 0xFFFFFFFF},
         }) {
        BlockStream file;
        writeBlockStreamU32(file, packedSize);
        writeBlockStreamU32(file, unpackedSize);
        writeBlockStreamBytes(file, packed);
        BlockStreamReader reader{file.bytes};
        EXPECT_FALSE(unpackObjectBlock(reader).ok()) << what;
    }
}
