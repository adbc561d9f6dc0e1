// The world objects that are metaballs, as the mesher wants them.
#pragma once

#include "modelling/metaballs.h"
#include "scene/scene.h"

namespace korvane {

// Ready for `polygonizeMetaballs`. `divisions` runs from 0, fine, to 100, coarse; the cells are
// never so large that a ball slips between their corners.
MetaballSet gatherMetaballs(const Scene& scene, int divisions);

// --- For programs on the engine. The modeller calls none of these. ---

// A surface that a program draws, or only measures. Its buffer lies around the position of the
// output.
struct DrawnMetaballSet : MetaballSet {
    bool makeContainer = true;
    bool containerNormals = true; // for an environment map; else with a colour
    VertexBufferContainer container;
};
Result<int64_t> polygonizeMetaballs(RenderDevice& device, DrawnMetaballSet& set);

} // namespace korvane
