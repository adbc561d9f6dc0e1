// WAV files with PCM samples of 8 or 16 bits.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The sound as mono at `soundFrameRate`. The file's samples are taken to be `rate` a second,
// which sets the pitch; 0 or less stands for the file's own rate.
Result<std::vector<int16_t>> readWaveFile(ByteView file, int rate);

} // namespace korvane
