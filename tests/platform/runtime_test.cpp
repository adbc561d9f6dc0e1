#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/random.h"
#include "platform/windows1252.h"

namespace korvane {
namespace {

TEST(Random, EveryThreadAndEveryOwnerStartsTheSameSequence) {
    const std::vector<int> expected{41, 18467, 6334, 26500, 19169, 15724};
    RandomNumbers own;
    std::vector<int> owned, threads;
    for (size_t i = 0; i < expected.size(); ++i) owned.push_back(own.next());
    std::thread([&] {
        for (size_t i = 0; i < expected.size(); ++i) threads.push_back(nextRandom());
    }).join();
    EXPECT_EQ(owned, expected);
    EXPECT_EQ(threads, expected);
}

TEST(Windows1252, KeepsEveryLetterAndReplacesForeignOnes) {
    for (int letter = 0; letter < 256; ++letter)
        EXPECT_EQ(toWindows1252(fromWindows1252(uint8_t(letter))), letter);
    EXPECT_EQ(fromWindows1252(0x80), U'€');
    EXPECT_EQ(fromWindows1252(0x95), U'•');
    EXPECT_EQ(fromWindows1252(0xE9), U'é');
    EXPECT_EQ(toWindows1252(U'Ω'), '?');
    EXPECT_EQ(toWindows1252(0x85), '?');
}

} // namespace
} // namespace korvane
