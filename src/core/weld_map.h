// Which vertices become one when near ones are merged. The welds of the system differ in which
// of the earlier vertices within the distance decides.
#pragma once

#include <numeric>

#include "core/object.h"
#include "core/point_grid.h"

namespace korvane {

enum class WeldRule {
    followLast, // the highest, merged or not: vertices may follow one another over some distance
    firstKept,  // the lowest that stands for itself
    lastKept,   // the highest that stands for itself
};

// For each vertex the one that stands for it, itself when it stays.
using WeldMap = std::vector<uint32_t>;

// `alike(i, j)` says whether two vertices may become one when they are near enough.
template <class Alike>
WeldMap findWeld(std::span<const Vec3> positions, float distance, WeldRule rule, Alike alike) {
    const PointGrid grid(positions, distance);
    WeldMap weld(positions.size());
    std::iota(weld.begin(), weld.end(), 0u);
    if (rule == WeldRule::followLast) {
        for (uint32_t i = 0; i < weld.size(); ++i) {
            const auto accept = [&](uint32_t j) { return alike(i, j); };
            const int32_t last = grid.highest(positions[i], i, accept);
            if (last >= 0) weld[i] = weld[last];
        }
        return weld;
    }
    // Each vertex that stays claims the later ones near it. Only these search, and they lie
    // apart, so a crowd of merged vertices costs no more than a few looks.
    std::vector<uint32_t> near;
    for (uint32_t i = 0; i < weld.size(); ++i) {
        if (weld[i] != i) continue;
        grid.all(positions[i], near);
        for (const uint32_t j : near)
            if (j > i && (weld[j] == j || rule == WeldRule::lastKept) && alike(i, j)) weld[j] = i;
    }
    return weld;
}

inline WeldMap findWeld(std::span<const Vec3> positions, float distance, WeldRule rule) {
    return findWeld(positions, distance, rule, [](uint32_t, uint32_t) { return true; });
}

// Leaves out the vertices that another one stands for, also from the morph frames, and the faces
// that collapse. Everything else stays as it is.
enum class CollapsedFaces { withEqualCorners, withTwoEqualCorners };
Object mergeVertices(const Object& source, const WeldMap& weld, CollapsedFaces collapsed);

} // namespace korvane
