#include <thread>

#include "formats/compression/deflate.h"
#include "plain_deflate.h"
#include "test_streams.h"

using namespace korvane;

// Saved files and messages must not change with the speed of the coder.
TEST(Deflate, GivesTheStreamsOfThePlainCoder) {
    std::mt19937 random(1);
    for (int round = 0; round < 250; ++round) {
        const size_t size = round < 40 ? round : random() % (round % 10 ? 4000 : 40000);
        const Bytes data = randomData(random, size);
        ASSERT_EQ(deflateCompress(data), PlainDeflate::compress(data, 16384, true)) << round;
        ASSERT_EQ(deflateCompressFast(data), PlainDeflate::compress(data, 256, false)) << round;
    }
}

TEST(Deflate, IsReadByOthersAndByItself) {
    std::mt19937 random(2);
    for (int round = 0; round < 400; ++round) {
        const size_t size = round < 100 ? round : random() % (round % 20 ? 5000 : 300000);
        const Bytes data = randomData(random, size);
        for (const auto coder : {deflateCompress, deflateCompressFast}) {
            const Bytes packed = coder(data);
            ASSERT_EQ(zlibInflate(packed, size), data) << round;
            const auto result = inflateRawStream(packed, size);
            ASSERT_TRUE(result.ok()) << result.reason() << round;
            ASSERT_EQ(*result, data) << round;
        }
    }
}

TEST(Deflate, MakesTheKnownTokensOfShortTexts) {
    EXPECT_EQ(deflateCompress({}), (Bytes{3, 0}));
    // Five literals, a match that spares the last byte, a literal:
    // 3 bits + 6 x 8 + 7 + 5 + 7 = 70 bits.
    const std::string text = "xyzxyzxyzxyz";
    const Bytes packed = deflateCompressFast(Bytes(text.begin(), text.end()));
    EXPECT_EQ(packed.size(), 9u);
}

TEST(Deflate, ThreadsDoNotDisturbEachOther) {
    std::mt19937 random(3);
    std::vector<Bytes> inputs, expected;
    for (int i = 0; i < 200; ++i) {
        inputs.push_back(randomData(random, random() % 3000));
        expected.push_back(deflateCompress(inputs.back()));
    }
    std::vector<int> wrong(4);
    std::vector<std::thread> threads;
    for (int& count : wrong)
        threads.emplace_back([&] {
            for (size_t i = 0; i < inputs.size(); ++i)
                count += deflateCompress(inputs[i]) != expected[i];
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, std::vector<int>(4));
}
