#include "platform/parallel.h"

#include <algorithm>
#include <condition_variable>
#include <exception>
#include <mutex>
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

// Threads that wait for a loop to share: to start them anew for each would take longer than many
// loops do. They last as long as the process.
class Helpers {
public:
    // With at most so many of them. Returns when all steps that were begun have ended.
    void share(SharedLoop& loop, size_t count) {
        Call call{loop, count};
        std::unique_lock lock(mutex_);
        calls_.push_back(&call);
        wanted_ += count;
        startThreads();
        lock.unlock();
        for (size_t i = 0; i < count; ++i) called_.notify_one();
        loop.takeSteps();

        lock.lock();
        std::erase(calls_, &call); // nobody waits for those that have not come yet
        left_.wait(lock, [&] { return call.inside == 0; });
        wanted_ -= count;
    }

private:
    struct Call {
        SharedLoop& loop;
        size_t open;
        size_t inside = 0;
    };

    void startThreads() {
        try {
            for (; started_ < wanted_; ++started_) std::thread([this] { serve(); }).detach();
        } catch (const std::system_error&) {
            // The system gives no more threads: those that run do all of it.
        }
    }

    void serve() {
        sharesALoop = true;
        std::unique_lock lock(mutex_);
        for (;;) {
            called_.wait(lock, [&] { return !calls_.empty(); });
            Call& call = *calls_.front();
            if (--call.open == 0) calls_.erase(calls_.begin());
            ++call.inside;
            lock.unlock();
            call.loop.takeSteps();
            lock.lock();
            if (--call.inside == 0) left_.notify_all();
        }
    }

    std::mutex mutex_;
    std::condition_variable called_, left_;
    std::vector<Call*> calls_; // those that still want helpers
    size_t wanted_ = 0, started_ = 0;
};

void share(SharedLoop& loop, size_t threadCount) {
    static Helpers& helpers = *new Helpers; // no end of the process waits for them
    sharesALoop = true;
    helpers.share(loop, threadCount - 1);
    sharesALoop = false;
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
