// What travels between this machine and the Ants, the machines that cut objects along shadows for
// it. Tasks and results lie in an envelope: 0xFFFFFFFF, the size and the bytes, or a packed block.
#pragma once

#include <optional>

#include "lighting/light_volumes.h"

namespace korvane {

// Nothing when it does not fit the envelope or its counts; that work stays here. `light` may be the
// day light, and `mapped` is the object with its lightmaps and light slots.
std::optional<Bytes> createBspLightTask(int light, const SceneShadows& shadows);
std::optional<Bytes> createWorldObjectTask(int index, const Object& mapped,
                                           const SceneShadows& shadows);

// The object as an Ant has cut it, each face with its layer as tag. Refused is all that could not
// have been made from the task.
Result<Object> readAntTaskResult(ByteView response, int index, const Object& mapped);

// Such a result has the area of its object, and at points that no Ant can foresee the shadows that
// this machine finds there. A lie about less than a few thousandths of the area may pass.
bool passesSpotCheck(const Object& lit, const Object& mapped, const SceneShadows& shadows);

} // namespace korvane
