// Bakes the shadows of one light into a mesh: faces are cut along the borders of the shadows, and
// each tells by a bit of its tag whether the light reaches it.
#pragma once

#include <array>
#include <atomic>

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

// The corners of a face in the world, as that split takes them.
std::array<Point3, 3> placeFace(const Object& object, const Face& face, const Matrix4& placement);

// What that split finds for one point of a face, but where a shadow all but touches it. `face`
// and `point` are in the world.
bool isLitOnFace(const Object& receiver, const std::array<Point3, 3>& face, Point3 point,
                 const ShadowBspSet& set);

} // namespace korvane
