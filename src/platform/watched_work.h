// Long work for which a thread waits that must not stand still, such as the one that shows a
// progress bar.
//
//     const WorkWatcher watcher([&] { bar.creepOn(); });
//     runWatched([&] { file = decode(bytes); });
#pragma once

#include <chrono>
#include <functional>

namespace korvane {

// While it lives, its thread leaves the steps of `parallelFor` to the others, and calls the
// function twenty times a second until they have ended. Without a function the thread works as
// usual.
class WorkWatcher {
public:
    explicit WorkWatcher(std::function<void()> look);
    ~WorkWatcher();
    WorkWatcher(const WorkWatcher&) = delete;
    WorkWatcher& operator=(const WorkWatcher&) = delete;

    void lookWhenDue();

private:
    std::function<void()> look_;
    WorkWatcher* const before_;
    std::chrono::steady_clock::time_point looked_;
};

// On another thread, when this one has a watcher. What the work throws is thrown here.
void runWatched(const std::function<void()>& work);

// Between the steps of work that only this thread can do.
void lookMeanwhile();

} // namespace korvane
