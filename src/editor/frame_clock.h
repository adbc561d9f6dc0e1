// Measures time in frames of a screen with 60 pictures a second.
#pragma once

#include <chrono>

namespace korvane {

// Every thread that measures has one of its own.
struct FrameClock {
    std::chrono::steady_clock::time_point previous = std::chrono::steady_clock::now();
};

// Since the last call; 1 is a sixtieth of a second. After a pause this is large: what only
// animates the interface must limit it.
inline float getFrameTimeFactor(FrameClock& clock) {
    const auto now = std::chrono::steady_clock::now();
    const std::chrono::duration<float, std::ratio<1, 60>> passed = now - clock.previous;
    clock.previous = now;
    return passed.count();
}

} // namespace korvane
