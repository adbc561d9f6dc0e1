// The world objects that are metaballs, as the mesher wants them.
#pragma once

#include "modelling/metaballs.h"
#include "scene/scene.h"

namespace korvane {

// Ready for `polygonizeMetaballs`. `divisions` runs from 0, fine, to 100, coarse; the cells are
// never so large that a ball slips between their corners.
MetaballSet gatherMetaballs(const Scene& scene, int divisions);

} // namespace korvane
