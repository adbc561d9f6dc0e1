// Where the work on a scene file stands, for a progress bar.
#pragma once

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

#include "platform/parallel.h"
#include "scene/file/scene_file.h"

namespace korvane {

// Belongs to the thread that makes it, the only one that moves the bar. Others may tell it all the
// same.
class FileWork {
public:
    explicit FileWork(const FileProgress& progress) : progress_(progress) {}

    // The next stage, and how much of the whole it begins and ends with.
    void begin(const char* what, float from, float to) {
        stage_ = {what, from, to};
        show(0);
    }

    // How much of the stage is done, from 0 to 1. The bar moves twenty times a second at most.
    void tell(float part) {
        if (!progress_ || std::this_thread::get_id() != owner_) return;
        if (Clock::now() - shown_ > std::chrono::milliseconds(50)) show(part);
    }

    // parallelFor, as the share of the stage from `begin` to `end`.
    template <class Step>
    void forEach(size_t count, const Step& step, float begin = 0, float end = 1) {
        std::atomic<size_t> done = 0;
        parallelFor(count, [&](size_t i) {
            step(i);
            tell(begin + (end - begin) * float(++done) / float(count));
        });
    }

private:
    using Clock = std::chrono::steady_clock;

    // The bar never goes back, though a stage may have several loops.
    void show(float part) {
        if (!progress_) return;
        reached_ = std::max(reached_, stage_.from + part * (stage_.to - stage_.from));
        progress_(std::string("HOV File Format : ") + stage_.what + "...", reached_);
        shown_ = Clock::now();
    }

    const FileProgress& progress_;
    const std::thread::id owner_ = std::this_thread::get_id();
    struct {
        const char* what = "";
        float from = 0, to = 0;
    } stage_;
    float reached_ = 0;
    Clock::time_point shown_;
};

} // namespace korvane
