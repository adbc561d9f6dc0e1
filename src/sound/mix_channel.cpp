#include "sound/mix_channel.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace korvane {
namespace {

// Frames are made in batches and in separate passes, because all but the fetching of samples can
// then be done for several frames at once.
constexpr size_t batchSize = 256;

// Two neighbouring samples as they lie in memory, the first in the low half.
using Neighbours = int32_t;

WavePosition endOf(const SampleWave& wave) { return WavePosition(wave.length) << waveFractionBits; }

// For a position at or behind the end of a wave that loops.
WavePosition wrapped(const SampleWave& wave, WavePosition position) {
    const WavePosition loop = WavePosition(wave.loopLength) << waveFractionBits;
    const WavePosition beyond = position - endOf(wave);
    return endOf(wave) - loop + (beyond < loop ? beyond : beyond % loop);
}

// Gives the number of frames before the wave ended.
size_t fetch(const SampleWave& wave, WavePosition& position, WavePosition step,
             std::span<Neighbours> out) {
    const int16_t* data = wave.data.data();
    const WavePosition end = endOf(wave);
    WavePosition at = position;
    size_t count = 0;
    for (; count < out.size(); ++count, at += step) {
        if (at >= end) [[unlikely]] {
            if (wave.loopLength == 0) break;
            at = wrapped(wave, at);
        }
        std::memcpy(&out[count], data + (at >> waveFractionBits), sizeof(Neighbours));
    }
    position = at;
    return count;
}

// Loops are whole samples long, so the fraction runs on through them.
void interpolate(std::span<const Neighbours> in, uint32_t fraction, WaveVoice voice,
                 SoundFrame* out) {
    constexpr int spareBits = 8; // a float holds 24
    constexpr float unit = 1.0f / (1 << (waveFractionBits - spareBits));
    for (size_t i = 0; i < in.size(); ++i, fraction += uint32_t(voice.step)) {
        const auto a = float(in[i] << 16 >> 16), b = float(in[i] >> 16);
        const float share = float(int(fraction >> spareBits)) * unit;
        const int value = int((a + (b - a) * share) * voice.gain);
        const int left = int(float(value) * voice.leftShare);
        const uint32_t frame = uint32_t(left & 0xFFFF) | uint32_t(value - left) << 16;
        std::memcpy(static_cast<void*>(&out[i]), &frame, sizeof frame);
    }
}

// Limits before it adds, so that 16 bits are enough at every step.
int16_t saturatedSum(int16_t sum, int16_t value) {
    constexpr int16_t zero = 0;
    const int16_t highest = INT16_MAX - std::max(value, zero);
    const int16_t lowest = -INT16_MAX - std::min(value, zero);
    return int16_t(std::max(std::min(sum, highest), lowest) + value);
}

void add(const SoundFrame* in, std::span<SoundFrame> out) {
    for (size_t i = 0; i < out.size(); ++i)
        out[i] = {saturatedSum(out[i].left, in[i].left), saturatedSum(out[i].right, in[i].right)};
}

bool skip(const SampleWave& wave, WavePosition& position, WavePosition step, size_t frames) {
    position += step * (frames - 1);
    if (position >= endOf(wave)) {
        if (wave.loopLength == 0) return false;
        position = wrapped(wave, position);
    }
    position += step;
    return true;
}

} // namespace

bool mixChannel(const SampleWave& wave, WavePosition& position, const WaveVoice& voice,
                std::span<SoundFrame> out) {
    if (voice.gain == 0 && !out.empty()) return skip(wave, position, voice.step, out.size());
    std::array<Neighbours, batchSize> neighbours;
    std::array<SoundFrame, batchSize> frames;
    while (!out.empty()) {
        const size_t wanted = std::min(out.size(), batchSize);
        const auto fraction = uint32_t(position);
        const size_t count = fetch(wave, position, voice.step, {neighbours.data(), wanted});
        interpolate({neighbours.data(), count}, fraction, voice, frames.data());
        add(frames.data(), out.first(count));
        if (count < wanted) return false;
        out = out.subspan(count);
    }
    return true;
}

} // namespace korvane
