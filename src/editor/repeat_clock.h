// What goes on while a button is held goes by the clock, not by turns or pictures.
#pragma once

#include <chrono>
#include <optional>

namespace korvane {

struct RepeatClock {
    using Time = std::chrono::steady_clock::time_point;

    std::chrono::microseconds delay{}, period{}; // before the first repeat, and between the others
    std::optional<Time> next{};

    // At once after a restart. What was missed is not made up for.
    bool isDue(Time now = std::chrono::steady_clock::now()) {
        if (next && now < *next) return false;
        next = !next ? now + delay : now - *next < period ? *next + period : now + period;
        return true;
    }

    void restart() { next.reset(); }
};

} // namespace korvane
