// Lights a scene. The run works on a copy, on all cores, and gives the same bytes on one; the scene
// stays as it was until the result is taken over whole. All calls belong to the main thread.
//
//     LightingRun run(scene);
//     while (!run.waitFor(20ms)) show(run.progress());
//     const auto failures = run.install(scene);
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <optional>

#include "lighting/lighting_progress.h"
#include "lighting/low_precision.h"
#include "lighting/split_tasks.h"
#include "scene/scene.h"

namespace korvane {

struct LightingOptions {
    // Lights only this world object of a scene that is lit already. It must be lightable.
    std::optional<int> singleObject{};

    // Under BSP shadows it is called on the thread of the run.
    SplitSharing sharing{};
};

// A world object that lacks its shadows or its light, or that keeps needless faces.
struct LightingFailure {
    int object = 0;
    std::string reason;
    bool lacksLightmaps = false; // they would have been too many; the mesh is sound
    bool looksRight = false;     // it has all, and some faces too many
};
using LightingFailures = std::vector<LightingFailure>; // by the numbers of the objects

// A line for each reason, with the objects behind it.
std::vector<std::string> explainLightingFailures(const LightingFailures& failures);

// Is told what is being done, and how far the whole is, from 0 to 1.
using LightingWatcher = std::function<void(const char* stage, float fraction)>;

class LightingRun {
public:
    explicit LightingRun(const Scene& scene, LightingOptions options = {});
    ~LightingRun(); // aborts

    const LightingProgress& progress() const { return progress_; }

    // Whether it has ended.
    bool waitFor(std::chrono::milliseconds time) const;

    // Once; waits for the end. The objects and lights of the scene must be as they were at the
    // start. A refusal leaves it untouched.
    Result<LightingFailures> install(Scene& scene, const LightingWatcher& watcher = {});

    // After it: the lamps that light no face, or not the room they stand in.
    const std::vector<int>& lampsLeftOut() const;

    // And the world objects with dark faces that a lamp would light if they took more lights.
    const std::vector<int>& objectsShortOfLights() const;

private:
    class Work;

    LowPrecisionEpsilons lowPrecision_;
    LightingProgress progress_;
    std::unique_ptr<Work> work_;
    std::future<Result<void>> end_;
};

// How many were installed so far: tells whether the scene was lit since.
int lightingRunCount();

// A whole run, for a caller that waits.
Result<LightingFailures> lightScene(Scene& scene, LightingOptions options = {},
                                    const LightingWatcher& watcher = {});

} // namespace korvane
