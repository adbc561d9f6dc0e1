// Gives every flat region of a mesh a fresh triangulation, which removes the slivers and needless
// vertices that cutting and welding leave behind. A closed mesh stays closed.
#pragma once

#include "core/object.h"

namespace korvane {

struct RebuildOptions {
    // Regions end where texture, lightmap, selection or texture mapping change. For work that
    // looks at the shape alone they need not.
    bool byShapeAlone = false;

    // Vertices on a straight run of an open border go, unless the mesh of another object joins
    // there and has its corners on them.
    bool keepOpenBorders = false;
};

// Each region gets vertices of its own. The results have no morph frames.
Object rebuildObjectMesh(const Object& source, const RebuildOptions& options = {});

// Regions do not reach beyond faces of one tag, and their faces keep it. Tags from `tagCount` on
// are left out.
Object rebuildObjectMeshPerTag(const Object& source, uint32_t tagCount);

// Merges coincident vertices first.
Object optimizeObject(const Object& source, const RebuildOptions& options = {});

} // namespace korvane
