// The inner loop of the music: one sample at one pitch, added to the frames of a tick.
#pragma once

#include <cstdint>
#include <span>

#include "platform/audio/sound_output.h"
#include "sound/music_module.h"

namespace korvane {

// A place in a sample, with 32 bits of fraction: a float would detune long samples.
using WavePosition = uint64_t;
constexpr int waveFractionBits = 32;

struct WaveVoice {
    WavePosition step = 0; // from one frame to the next; above 0
    float gain = 0;        // 0 to 1
    float leftShare = 0;   // 0 to 1; the right side gets the rest
};

// Sums are limited to -32,767 to 32,767. Moves `position` on; false when the wave has ended.
bool mixChannel(const SampleWave& wave, WavePosition& position, const WaveVoice& voice,
                std::span<SoundFrame> out);

} // namespace korvane
