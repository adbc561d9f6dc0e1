// The bar of a long load or save. What it waits for reports in leaps, and between two of them it
// creeps on, so that nobody takes the program for dead.
//
//     LoadingBar bar("Loading...");
//     const auto file = bar.wait([&] { return readSceneFile(path, {}, bar.reporter(0, 0.4f)); });
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "dialogs/progress_dialog.h"
#include "platform/watched_work.h"

namespace korvane {

class LoadingBar {
public:
    explicit LoadingBar(const std::string& title);

    // From any thread.
    void setProgress(const std::string& text, float fraction);

    // For work whose 0 to 1 is a stretch of the bar.
    std::function<void(const std::string& text, float fraction)> reporter(float from, float to);

    // The work has a thread of its own.
    template <class Work>
    auto wait(const Work& work) {
        std::optional<decltype(work())> result;
        runWatched([&] { result.emplace(work()); });
        return *std::move(result);
    }

private:
    void show();

    const std::thread::id owner_ = std::this_thread::get_id();
    std::mutex mutex_; // for the next two
    std::string text_;
    float reported_ = 0;

    float shown_ = 0;
    ProgressDialog dialog_;
    const WorkWatcher watcher_;
};

} // namespace korvane
