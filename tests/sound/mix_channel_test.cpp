#include "sound/mix_channel.h"

#include <gtest/gtest.h>

namespace korvane {
namespace {

constexpr WavePosition wholeStep = WavePosition(1) << waveFractionBits;

TEST(MixChannel, LoopsAndEnds) {
    using enum SampleLoop;
    const struct {
        const char* what;
        SampleLoop loop;
        size_t start, length;
        double step;
        std::vector<int> expected;
    } cases[] = {
        {"no loop", none, 1, 2, 1, {10, 20, 30, 40, 0, 0}},
        {"between samples", none, 0, 0, 0.5, {10, 15, 20, 25, 30, 35, 40, 40, 0}},
        {"forward", forward, 1, 2, 1, {10, 20, 30, 20, 30, 20}},
        {"over the loop's seam", forward, 0, 2, 0.5, {10, 15, 20, 15, 10}},
        {"steps longer than the loop", forward, 1, 3, 7, {10, 20, 30, 40, 20}},
        {"ping-pong", pingPong, 0, 3, 1, {10, 20, 30, 40, 30, 20, 10, 20}},
        {"ping-pong at the end", pingPong, 2, 2, 1, {10, 20, 30, 40, 40, 40, 30, 40}},
        {"a loop past the end", forward, 2, 99, 1, {10, 20, 30, 40, 30, 40}},
        {"a loop behind the end", forward, 9, 2, 1, {10, 20, 30, 40, 0}},
        {"a loop of length 0", pingPong, 1, 0, 1, {10, 20, 30, 40, 0}},
    };
    for (const auto& [what, loop, start, length, step, expected] : cases) {
        const SampleWave wave = makeSampleWave({10, 20, 30, 40}, loop, start, length);
        std::vector<SoundFrame> out(expected.size());
        const auto fixedStep = WavePosition(step * wholeStep);
        WavePosition heard = 0, muted = 0;
        const bool goesOn = expected.back() != 0;
        EXPECT_EQ(mixChannel(wave, heard, {fixedStep, 1, 1}, out), goesOn) << what;
        for (size_t i = 0; i < out.size(); ++i) EXPECT_EQ(out[i].left, expected[i]) << what << i;
        EXPECT_EQ(mixChannel(wave, muted, {fixedStep, 0, 1}, out), goesOn) << what;
        EXPECT_TRUE(!goesOn || muted == heard) << what;
    }
}

TEST(MixChannel, SaturatesAfterEachChannel) {
    std::vector<SoundFrame> out(300);
    for (const auto& [value, sum] : {std::pair<int16_t, int16_t>{30000, 30000},
                                     {30000, 32767},
                                     {-30000, 2767},
                                     {-32768, -30001},
                                     {-32768, -32767}}) {
        WavePosition position = 0;
        mixChannel(makeSampleWave({value}, SampleLoop::forward, 0, 1), position, {wholeStep, 1, 0},
                   out);
        EXPECT_EQ(out, std::vector(300, SoundFrame{0, sum})) << value;
    }
}

} // namespace
} // namespace korvane
