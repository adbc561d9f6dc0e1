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
        PackFilter mode;
        Bytes (*pack)(ByteView); // null for a filter that only old files have
        Bytes data, filtered;
    };
    using enum PackFilter;
    for (const auto& [mode, pack, data, filtered] : {
             Case{delta1, packBufferDelta1, {250, 4}, {250, 10}},
             Case{delta4,
                  packBufferDelta4,
                  {10, 20, 30, 40, 12, 22, 33, 44},
                  {10, 20, 30, 40, 2, 2, 3, 4}},
             Case{delta3, packBufferDelta3, {1, 2, 3, 0, 4, 3}, {1, 2, 3, 255, 2, 0}},
             Case{delta3, packBufferDelta3, {7, 9}, {7, 9}},
             Case{delta3, packBufferDelta3, {}, {}},
             Case{bytePlanes, nullptr, {1, 10, 3, 30}, {1, 2, 10, 20}},
         }) {
        const Bytes packed = pack ? pack(data) : deflateCompress(filtered);
        EXPECT_EQ(*inflateWhole(packed, filtered.size()), filtered);
        EXPECT_EQ(*unpackBuffer(packed, uint32_t(data.size()), mode), data);
    }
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
