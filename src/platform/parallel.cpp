#include "platform/parallel.h"

#include <algorithm>
#include <exception>
#include <system_error>
#include <thread>
#include <vector>

#include "platform/watched_work.h"

namespace korvane {
namespace {

constexpr int allCores = 0;
std::atomic<int> threadLimit = allCores;

thread_local bool sharesALoop = false;

class SharedLoop {
public:
    SharedLoop(size_t count, const std::function<void(size_t)>& step, const StopFlag* stop)
        : count_(count), step_(step), stop_(stop) {}

    void takeSteps() {
        try {
            while (!failed_ && !(stop_ && *stop_)) {
                const size_t number = next_++;
                if (number >= count_) return;
                step_(number);
            }
        } catch (...) {
            if (!failed_.exchange(true)) failure_ = std::current_exception();
        }
    }

    // When all threads have ended.
    bool isWhole() const {
        if (failure_) std::rethrow_exception(failure_);
        return next_ >= count_;
    }

private:
    const size_t count_;
    const std::function<void(size_t)>& step_;
    const StopFlag* const stop_;
    std::atomic<size_t> next_ = 0;
    std::atomic<bool> failed_ = false;
    std::exception_ptr failure_;
};

void share(SharedLoop& loop, size_t threadCount) {
    const auto work = [&loop] {
        sharesALoop = true;
        loop.takeSteps();
        sharesALoop = false;
    };
    std::vector<std::jthread> others;
    try {
        while (others.size() + 1 < threadCount) others.emplace_back(work);
    } catch (const std::system_error&) {
        // The system gives no more threads: those that run do all of it.
    }
    work();
}

} // namespace

bool parallelFor(size_t count, const std::function<void(size_t)>& step, const StopFlag* stop) {
    SharedLoop loop(count, step, stop);
    const size_t threadCount = sharesALoop ? 1 : std::min(count, size_t(parallelThreadCount()));
    const auto run = [&] { threadCount > 1 ? share(loop, threadCount) : loop.takeSteps(); };
    if (sharesALoop)
        run();
    else
        runWatched(run);
    return loop.isWhole();
}

bool parallelForRanges(size_t count, size_t grain, const std::function<void(size_t, size_t)>& step,
                       const StopFlag* stop) {
    return parallelFor((count + grain - 1) / grain,
                       [&](size_t i) { step(i * grain, std::min(count, (i + 1) * grain)); }, stop);
}

int parallelThreadCount() {
    static const int cores = std::max(1, int(std::thread::hardware_concurrency()));
    const int limit = threadLimit;
    return limit == allCores ? cores : limit;
}

ThreadLimit::ThreadLimit(int threads) : before_(threadLimit.exchange(threads)) {}
ThreadLimit::~ThreadLimit() { threadLimit = before_; }

} // namespace korvane
