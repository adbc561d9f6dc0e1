// Gives every flat region of a mesh a fresh triangulation, which removes the slivers and needless
// vertices that cutting and welding leave behind. A closed mesh stays closed.
#pragma once

#include <algorithm>
#include <functional>

#include "core/object.h"
#include "core/precision.h"

namespace korvane {

// Regions end where texture, lightmap, selection or texture mapping change.
struct RebuildOptions {
    bool byShapeAlone = false; // for work that does not look at these
    bool byTag = false;        // regions also end where the tag changes, and keep it
    bool keepsBorders = false; // faces without width stay where the mesh would end without them
    double farthest = 0;       // coordinate in the world of what booleans have made
    std::function<void()> onRegion = {}; // called once for each region, to show progress

    // Planes that were one but for rounding have shared their corners, which lie off each of them.
    double rounding() const { return std::max(double(precision.weldEpsilon), 1e-6 * farthest); }
};

// Each region gets vertices of its own. The results have no morph frames.
Object rebuildObjectMesh(const Object& source, const RebuildOptions& options = {});

struct RebuiltObject {
    Object object;
    // The outlines of some region cross, so that it has kept its faces.
    bool triangulationFailed = false;
};

// For the shadow splitter: by tag, without the faces whose tag is `tagCount` or more.
RebuiltObject rebuildObjectMeshPerTag(const Object& source, uint32_t tagCount,
                                      std::function<void()> onRegion = {});

// Merges coincident vertices first.
Object optimizeObject(const Object& source, const RebuildOptions& options = {});

} // namespace korvane
