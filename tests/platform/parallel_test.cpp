#include "platform/parallel.h"

#include <barrier>
#include <stdexcept>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "platform/watched_work.h"

namespace korvane {

TEST(Parallel, TakesEveryStepOnceAlsoInNestedLoops) {
    for (const int threads : {1, 3, 8}) {
        const ThreadLimit limit(threads);
        std::vector<int> visits(1003 * 5);
        EXPECT_TRUE(parallelForRanges(1003, 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                parallelFor(5, [&](size_t k) { ++visits[i * 5 + k]; });
        }));
        EXPECT_EQ(visits, std::vector<int>(visits.size(), 1)) << threads;
    }
}

// Else a picture would stand still as long as the lighting runs.
TEST(Parallel, EveryLoopGetsThreadsHoweverManyRun) {
    constexpr int loops = 4, steps = 4;
    const ThreadLimit limit(steps);
    for (int round = 0; round < 20; ++round) {
        std::barrier allBegun(loops * steps);
        std::vector<std::jthread> owners;
        for (int i = 0; i < loops; ++i)
            owners.emplace_back(
                [&] { parallelFor(steps, [&](size_t) { allBegun.arrive_and_wait(); }); });
    }
}

TEST(Parallel, EndsAtTheStopFlagAndHandsOnWhatAStepThrows) {
    const ThreadLimit limit(4);
    StopFlag stop = false;
    std::atomic<int> steps = 0;
    EXPECT_FALSE(parallelFor(
        1000, [&](size_t) { ++steps, stop = true; }, &stop));
    EXPECT_LE(steps, 4);

    const auto throwAt7 = [](size_t i) {
        if (i == 7) throw std::length_error("too long");
    };
    EXPECT_THROW(parallelFor(100, throwAt7), std::length_error);
    const WorkWatcher watcher([] {});
    EXPECT_THROW(parallelFor(100, throwAt7), std::length_error);
}

TEST(Parallel, AWatcherLooksOnWhileASingleLongStepRuns) {
    std::atomic<int> looks = 0;
    const WorkWatcher watcher([&] { ++looks; });
    const auto untilSeen = [&](int times) {
        for (const int before = looks; looks < before + times;) std::this_thread::yield();
    };
    parallelFor(1, [&](size_t) { untilSeen(2); });
    runWatched([&] { untilSeen(2); });
    const WorkWatcher nobody({});
    const auto here = std::this_thread::get_id();
    runWatched([&] { EXPECT_EQ(std::this_thread::get_id(), here); });
}

} // namespace korvane
