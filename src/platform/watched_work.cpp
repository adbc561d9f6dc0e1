#include "platform/watched_work.h"

#include <chrono>
#include <future>
#include <system_error>
#include <utility>

namespace korvane {
namespace {

constexpr std::chrono::milliseconds pause{50};

thread_local WorkWatcher* watcherOfThread = nullptr;

} // namespace

WorkWatcher::WorkWatcher(std::function<void()> look)
    : look_(std::move(look)), before_(std::exchange(watcherOfThread, look_ ? this : nullptr)) {}

WorkWatcher::~WorkWatcher() { watcherOfThread = before_; }

void WorkWatcher::lookWhenDue() {
    const auto now = std::chrono::steady_clock::now();
    if (now - looked_ < pause) return;
    look_();
    looked_ = now;
}

void runWatched(const std::function<void()>& work) {
    if (!watcherOfThread) return work();
    std::future<void> end;
    try {
        end = std::async(std::launch::async, work);
    } catch (const std::system_error&) {
        return work(); // the system gives no more threads
    }
    while (end.wait_for(pause / 2) != std::future_status::ready) watcherOfThread->lookWhenDue();
    end.get();
}

void lookMeanwhile() {
    if (watcherOfThread) watcherOfThread->lookWhenDue();
}

} // namespace korvane
