// The world objects are the cells of a level. Links join those that touch or hold each other, and
// light and sight spread along them.
#pragma once

#include <span>

#include "scene/scene.h"

namespace korvane {

// Brings the world geometry, the `worldBox` and the `links` of every world object up to date. All
// that asks about cells relies on these.
void buildWorldObjectLinks(Scene& scene);

// For each world object the fewest links from one of the cells, or `unreached` when it takes more
// than `maxDepth`. None leads through figures.
constexpr int unreached = -1;
std::vector<int> measureLinkDepths(const Scene& scene, std::span<const int> cells, int maxDepth);

// The cells within `maxDepth` links, the exteriors that touch an exterior among these, such as the
// ground of a house, and those that touch these.
std::vector<bool> markReachableCells(const Scene& scene, std::span<const int> cells, int maxDepth);

// For each world object 0 when it cannot be seen from any of the cells, else the depth plus 1. A
// step between two small cells, or to what stands over a cell, does not count as depth.
std::vector<int> floodVisibleCells(const Scene& scene, std::span<const int> cells, int maxDepth);

} // namespace korvane
