// How far a lighting run has come. The workers write it, and any thread may read it.
#pragma once

#include <atomic>
#include <cstdint>

#include "platform/parallel.h"

namespace korvane {

struct StepCount {
    std::atomic<int64_t> done = 0, total = 0;

    float fraction() const {
        const int64_t steps = done; // first, so that it is never above the total
        return steps > 0 ? float(steps) / float(total) : 0;
    }
};

struct LightingProgress {
    StepCount lights;    // their shadow trees; the day light counts as one
    StepCount lightmaps; // cells
    StepCount objects;   // their parts
    StepCount faces;     // of the cuts that have begun
    std::atomic<int> regionsFilled = 0;
    std::atomic<int> withoutLightmaps = 0; // objects; known before the long work
    StopFlag stop = false;
};

} // namespace korvane
