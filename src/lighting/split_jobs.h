// The last stage of a lighting run: one job for each world object, which cuts it along the shadows
// of its first three lights and makes its part.
#pragma once

#include <string>

#include "lighting/light_volumes.h"
#include "lighting/lighting_progress.h"
#include "lighting/lightmap_cells.h"
#include "lighting/lit_parts.h"
#include "lighting/split_tasks.h"

namespace korvane {

struct SplitOutcome {
    LitPart lit;
    std::string failure{};   // why it has no shadows, or too many faces
    bool looksRight = false; // all the same
};

// `mapped` and the result go by the numbers of the world objects. What `sharing` leaves undone, or
// all without it, runs here. After a stop some parts are missing.
std::vector<SplitOutcome> runSplitJobs(const Scene& scene, const SceneShadows& shadows,
                                       std::span<const MappedObject> mapped,
                                       const LightmapAtlas& atlas, std::vector<int> objects,
                                       const SplitSharing& sharing, LightingProgress& progress);

} // namespace korvane
