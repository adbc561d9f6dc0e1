// The cutting of world objects along their shadows, as a lighting run offers it to whoever shares
// the work out. Any thread may call the functions, but never two at once for one object.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/bytes.h"
#include "platform/parallel.h"

namespace korvane {

// The most that the envelope of a task or of its result may hold.
constexpr size_t maxTaskBytes = 1 << 20;

struct SplitTasks {
    struct ObjectTask {
        int object = 0;          // the number of a world object
        std::vector<int> lights; // whose shadow sets cut it; the day light is negative
    };
    std::vector<ObjectTask> objects;

    // The envelopes; nothing for what cannot travel.
    std::function<std::optional<Bytes>(int light)> createBspLightTask;
    std::function<std::optional<Bytes>(int object)> createWorldObjectTask;

    // Each object needs one of these. A result that is refused has changed nothing.
    std::function<void(int object)> runHere;
    std::function<bool(int object, ByteView response)> applyAntTaskResult;

    const StopFlag* stop = nullptr;
};

// Returns when every object is cut, or the run is stopped.
using SplitSharing = std::function<void(const SplitTasks&)>;

} // namespace korvane
