// A mesh between two of its morph frames.
#pragma once

#include <string_view>

#include "core/object.h"

namespace korvane {

// Writes the local positions and all normals of `result`, which is `source` or a copy of its mesh.
// t = 0 gives frame `key1`; both numbers are limited to the frames there are. False, and nothing is
// written, without frames.
bool blendMorphFrames(const Object& source, int key1, int key2, float t, Object& result);

// The mesh takes the shape of a frame. `currentFrame` stays.
void applyObjectFrame(Object& object, int frame);

// --- For programs on the engine. The modeller calls none of these. ---

// "UNKNOWN" for a frame that is not there.
std::string getObjectFrameName(const Object& object, int frame);

// The first frame of that name. False, and nothing is written, without one.
bool applyObjectFrameByName(Object& object, std::string_view name);

} // namespace korvane
