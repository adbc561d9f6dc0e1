#include "core/weld_map.h"

namespace korvane {
namespace {

// Vertices that only rounding has parted leave wide cells nearly empty.
double cellWidthFor(std::span<const Vec3> positions, float distance) {
    constexpr double widest = 16;
    if (positions.empty()) return widest;
    Vec3 low = positions[0], high = low;
    for (const Vec3 p : positions)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    const double apart = lengthVec3(high - low) / std::sqrt(double(positions.size()));
    return apart > widest * distance ? widest : CellTable<3>::leastWidth;
}

} // namespace

WeldMap findWeld(std::span<const Vec3> positions, float distance, WeldRule rule) {
    const PointGrid grid(positions, distance, cellWidthFor(positions, distance));
    WeldMap weld(positions.size());
    std::iota(weld.begin(), weld.end(), 0u);
    if (rule == WeldRule::followLast) {
        for (uint32_t i = 0; i < weld.size(); ++i) {
            const int32_t last = grid.highest(positions[i], i, [](uint32_t) { return true; });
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
            if (j > i && (weld[j] == j || rule == WeldRule::lastKept)) weld[j] = i;
    }
    return weld;
}

Object mergeVertices(const Object& source, const WeldMap& weld, CollapsedFaces collapsed) {
    Object result;
    copyObjectState(source, result);
    std::vector<uint32_t> newIndex(weld.size());
    uint32_t kept = 0;
    for (uint32_t i = 0; i < weld.size(); ++i)
        newIndex[i] = weld[i] == i ? kept++ : newIndex[weld[i]];
    result.vertices.reserve(kept);
    for (uint32_t i = 0; i < weld.size(); ++i)
        if (weld[i] == i) result.vertices.push_back(source.vertices[i]);
    for (const MorphFrame& frame : source.morphFrames) {
        result.morphFrames.push_back({frame.name, {}});
        for (uint32_t i = 0; i < weld.size(); ++i)
            if (weld[i] == i) result.morphFrames.back().vertices.push_back(frame.vertices[i]);
    }
    result.faces.reserve(source.faces.size());
    for (Face face : source.faces) {
        for (uint32_t& index : face.indices) index = newIndex[index];
        const auto [a, b, c] = face.indices;
        const int equalPairs = (a == b) + (b == c) + (c == a);
        const bool drops =
            collapsed == CollapsedFaces::withEqualCorners ? equalPairs == 3 : equalPairs > 0;
        if (drops) continue;
        face.neighbours = Face().neighbours;
        result.faces.push_back(face);
    }
    return result;
}

} // namespace korvane
