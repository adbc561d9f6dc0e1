// The loop over all cores. Steps run in any order and on any thread, so each writes only what is
// its own; the result is then the same on one core as on many.
//
//     std::vector<Part> parts(objects.size());
//     parallelFor(objects.size(), [&](size_t i) { parts[i] = split(objects[i]); }, &stop);
#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

namespace korvane {

using StopFlag = std::atomic<bool>;

// Calls step(0) to step(count - 1), on the calling thread too, and returns when all have ended. No
// step begins once `stop` is set; the result is false when one was left out. What a step throws is
// thrown here. A loop inside a step stays on that step's thread.
bool parallelFor(size_t count, const std::function<void(size_t)>& step,
                 const StopFlag* stop = nullptr);

// For steps too small to be handed out one by one: step(begin, end) gets `grain` numbers, the last
// time fewer. The ranges do not depend on the number of threads.
bool parallelForRanges(size_t count, size_t grain, const std::function<void(size_t, size_t)>& step,
                       const StopFlag* stop = nullptr);

// How many threads a loop uses at most: as many as there are cores.
int parallelThreadCount();

// Another number, for as long as it lives.
class ThreadLimit {
public:
    explicit ThreadLimit(int threads);
    ~ThreadLimit();
    ThreadLimit(const ThreadLimit&) = delete;
    ThreadLimit& operator=(const ThreadLimit&) = delete;

private:
    int before_;
};

} // namespace korvane
