// Waits for what other threads bring about.
#pragma once

#include <chrono>
#include <thread>

namespace korvane {

template <class Condition>
bool becomesTrue(Condition condition) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 60s; steady_clock::now() < end;) {
        if (condition()) return true;
        std::this_thread::sleep_for(1ms);
    }
    return false;
}

} // namespace korvane
