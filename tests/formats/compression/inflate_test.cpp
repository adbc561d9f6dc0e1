#include <algorithm>

#include "formats/compression/deflate.h"
#include "test_streams.h"

using namespace korvane;

namespace {

Bytes fromBits(std::string_view bits) {
    Bytes bytes;
    unsigned count = 0;
    for (const char c : bits) {
        if (c == ' ') continue;
        if (count % 8 == 0) bytes.push_back(0);
        bytes.back() |= static_cast<uint8_t>((c - '0') << count++ % 8);
    }
    return bytes;
}

} // namespace

TEST(Inflate, ReadsStreamsOfAnotherCoder) {
    std::mt19937 random(1);
    for (int round = 0; round < 150; ++round) {
        const size_t size = round < 40 ? round : random() % (round % 20 ? 5000 : 300000);
        const Bytes data = randomData(random, size);
        for (const int level : {0, 1, 6, 9})
            for (const int strategy : {Z_DEFAULT_STRATEGY, Z_FIXED, Z_HUFFMAN_ONLY}) {
                const auto result = inflateRawStream(zlibDeflate(data, level, strategy), size);
                ASSERT_TRUE(result.ok()) << result.reason() << round << ' ' << level;
                ASSERT_EQ(*result, data) << round << ' ' << level;
            }
    }
}

TEST(Inflate, StopsAtTheExpectedSize) {
    std::mt19937 random(2);
    const Bytes data = randomData(random, 3000);
    for (const int level : {0, 1, 6})
        for (size_t size = 0; size <= data.size(); size += 1 + size / 7) {
            const auto result = inflateRawStream(zlibDeflate(data, level), size);
            ASSERT_TRUE(result.ok()) << level << ' ' << size;
            ASSERT_EQ(*result, Bytes(data.begin(), data.begin() + size)) << level;
        }
    // A stream may end before it; the claim alone must not cost memory.
    const auto shorter = inflateRawStream(zlibDeflate(data, 6), SIZE_MAX);
    ASSERT_TRUE(shorter.ok());
    EXPECT_EQ(*shorter, data);
}

TEST(Inflate, RefusesDamagedStreams) {
    struct Case {
        const char* what;
        const char* bits;
    };
    for (const auto& [what, bits] : {
             Case{"nothing at all", ""},
             Case{"the reserved kind of block", "1 11 00000 00000000"},
             Case{"a stored block whose sizes disagree",
                  "1 00 00000 10000000 00000000 01111111 11111110 10000000"},
             Case{"a stored block longer than the data",
                  "1 00 00000 01000000 00000000 10111111 11111111 10000000"},
             // literal 0, then a match of length 3 with the distance 2
             Case{"a distance before the start", "1 10 00110000 0000001 00001 0000000"},
             Case{"a distance without a meaning", "1 10 00110000 0000001 11110 0000000"},
             Case{"a length without a meaning", "1 10 00110000 11000110 00000 0000000"},
             Case{"three code-length codes of one bit",
                  "1 01 00000 00000 0000 100 100 100 000 00000000"},
             Case{"a repeat before the first length",
                  "1 01 00000 00000 0000 100 100 000 000 0 00 00000000 00000000"},
         })
        EXPECT_FALSE(inflateRawStream(fromBits(bits), 100).ok()) << what;
    // The same header with a valid distance, so that the cases above fail for their reason.
    const auto sound = inflateRawStream(fromBits("1 10 00110000 0000001 00000 0000000"), 100);
    ASSERT_TRUE(sound.ok()) << sound.reason();
    EXPECT_EQ(*sound, Bytes(4, 0));
}

TEST(Inflate, TellsWhereACutStreamEnds) {
    std::mt19937 random(3);
    const Bytes data = randomData(random, 20000);
    for (const int level : {0, 1, 9}) {
        const Bytes packed = zlibDeflate(data, level);
        for (size_t size = 0; size < packed.size(); size += 1 + packed.size() / 50) {
            const ByteView cut = ByteView(packed).first(size);
            EXPECT_FALSE(inflateRawStream(cut, data.size()).ok()) << level << ' ' << size;
            const InflatedPart part = inflateUntilDamage(cut, data.size());
            EXPECT_FALSE(part.damage.empty());
            ASSERT_TRUE(std::equal(part.bytes.begin(), part.bytes.end(), data.begin()));
        }
    }
}
