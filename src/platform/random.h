// The one generator of random numbers. Plants, noise tables and scripts must grow the same way
// on every run, so its numbers are fixed and nothing else may supply them.
#pragma once

#include <cstdint>

namespace korvane {

// A sequence that its owner can start again.
class RandomNumbers {
public:
    // 0 to 32767
    int next() {
        state_ = state_ * 214013 + 2531011;
        return int(state_ >> 16 & 0x7FFF);
    }

private:
    uint32_t state_ = 1;
};

// The next number, 0 to 32767, of the running thread's own sequence.
int nextRandom();

} // namespace korvane
