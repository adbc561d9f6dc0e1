// Bakes the shadows of one light into a mesh: faces are cut along the borders of the shadows, and
// each tells by a bit of its tag whether the light reaches it.
#pragma once

#include <array>
#include <atomic>
#include <optional>

#include "modelling/shadow_bsp.h"
#include "platform/parallel.h"

namespace korvane {

// Each may be null.
struct SplitWatch {
    const StopFlag* stop = nullptr;
    std::atomic<int64_t>* facesDone = nullptr; // rises by the faces of the receiver
    std::atomic<int>* regionsFilled = nullptr; // with triangles, after the cuts
    bool* shadowSplitFailed =
        nullptr; // is set when a region could not be, and keeps all its pieces
};

// The side that is seen is the back of the faces for every `attribute` but 0. The other bits of the
// tags stay. Refused when the result would be larger than a mesh may be, and when it is stopped.
Result<Object> splitObjectByLightShadows(const Object& receiver, const ShadowBspSet& set,
                                         uint32_t lightBit, const SplitWatch& watch = {});

// How far from a point of the face that split asks for its shadows, on the side that is seen.
// Nothing when that side is turned away from the light. `face` is in the world.
std::optional<Point3> towardsSeenSide(const Object& receiver, const std::array<Point3, 3>& face,
                                      const ShadowLight& light);

} // namespace korvane
