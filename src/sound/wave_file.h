// WAV files with PCM samples of 8 or 16 bits.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

struct WaveSound {
    std::vector<int16_t> samples; // mono
    uint32_t rate = 0;            // so many a second
};

// The samples are taken to be `rate` a second, which sets the pitch; 0 or less stands for the
// file's own rate. What a recorder or a pipe left without its length goes to the file's end.
Result<WaveSound> readWaveFile(ByteView file, int rate);

} // namespace korvane
