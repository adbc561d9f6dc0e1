#include "app/loading_bar.h"

#include <algorithm>
#include <new>

namespace korvane {
namespace {

constexpr float smallestMove = 0.0025f, farthestAhead = 0.2f; // of what was reported

} // namespace

LoadingBar::LoadingBar(const std::string& title) : dialog_(title), watcher_([this] { show(); }) {}

void LoadingBar::setProgress(const std::string& text, float fraction) {
    {
        const std::lock_guard lock(mutex_);
        text_ = text;
        reported_ = std::max(reported_, fraction);
    }
    if (std::this_thread::get_id() == owner_) show();
}

std::function<void(const std::string&, float)> LoadingBar::reporter(float from, float to) {
    return [=, this](const std::string& text, float fraction) {
        setProgress(text, from + fraction * (to - from));
    };
}

void LoadingBar::show() try {
    std::unique_lock lock(mutex_);
    const std::string text = text_;
    const float reported = reported_;
    lock.unlock();
    const float next = std::min({shown_ + smallestMove, reported + farthestAhead, 1.0f});
    shown_ = std::max({shown_, reported, next});
    dialog_.setProgress(text, shown_);
} catch (const std::bad_alloc&) {
    // The work has taken all memory for a moment. It fails, or the next look shows more.
}

} // namespace korvane
