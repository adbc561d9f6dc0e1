#include "core/weld_map.h"

namespace korvane {
namespace {

// Vertices that only rounding has parted leave wide cells nearly empty.
double cellWidthFor(std::span<const Vec3> positions, float distance) {
    constexpr double widest = 16;
    if (positions.empty()) return widest;
    Vec3 low = positions[0], high = low;
    constexpr size_t enough = 1000; // for a guess
    for (size_t i = 0; i < positions.size(); i += 1 + positions.size() / enough)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], positions[i][axis]);
            high[axis] = std::max(high[axis], positions[i][axis]);
        }
    const double apart = lengthVec3(high - low) / std::sqrt(double(positions.size()));
    return apart > widest * distance ? widest : CellTable<3>::leastWidth;
}

// Vertices that stand for themselves, each in all cells within its reach: whoever looks for one
// near a place looks into a single cell.
class KeptVertices {
public:
    KeptVertices(size_t most, float distance, double cellWidth)
        : distance_(distance), grid_({distance, distance, distance}, cellWidth),
          first_(std::bit_ceil(most + 1), none) {}

    void add(uint32_t vertex, Vec3 p) {
        grid_.visitCellsNear({p.x, p.y, p.z}, [&](uint64_t cell) {
            uint32_t& first = first_[cell & (first_.size() - 1)];
            entries_.push_back({p, vertex, first});
            first = uint32_t(entries_.size() - 1);
        });
    }

    // The lowest one closer than the distance, or `none`.
    uint32_t lowestNear(Vec3 p) const {
        uint32_t lowest = none;
        uint32_t i = first_[grid_.cellOf({p.x, p.y, p.z}) & (first_.size() - 1)];
        for (; i != none; i = entries_[i].next)
            if (isCloser(entries_[i].place, p, distance_))
                lowest = std::min(lowest, entries_[i].vertex);
        return lowest;
    }

    static constexpr uint32_t none = ~0u;

private:
    struct Entry {
        Vec3 place;
        uint32_t vertex, next; // the next of the same cell
    };

    float distance_;
    CellGrid<3> grid_;
    std::vector<uint32_t> first_; // entry of each cell
    std::vector<Entry> entries_;
};

} // namespace

WeldMap findWeld(std::span<const Vec3> positions, float distance, WeldRule rule) {
    WeldMap weld(positions.size());
    std::iota(weld.begin(), weld.end(), 0u);
    const double cellWidth = cellWidthFor(positions, distance);
    if (rule == WeldRule::firstKept) {
        KeptVertices kept(weld.size(), distance, cellWidth);
        for (uint32_t i = 0; i < weld.size(); ++i) {
            const uint32_t first = kept.lowestNear(positions[i]);
            if (first == KeptVertices::none)
                kept.add(i, positions[i]);
            else
                weld[i] = first;
        }
        return weld;
    }
    const PointGrid grid(positions, distance, cellWidth);
    if (rule == WeldRule::followLast) {
        for (uint32_t i = 0; i < weld.size(); ++i) {
            const int32_t last = grid.highest(positions[i], i, [](uint32_t) { return true; });
            if (last >= 0) weld[i] = weld[last];
        }
        return weld;
    }
    // Each vertex that stays claims the later ones near it, also from another. Only these search,
    // and they lie apart, so a crowd of merged vertices costs no more than a few looks.
    std::vector<uint32_t> near;
    for (uint32_t i = 0; i < weld.size(); ++i) {
        if (weld[i] != i) continue;
        grid.all(positions[i], near);
        for (const uint32_t j : near)
            if (j > i) weld[j] = i;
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
