// Finds the points that lie closer than a fixed distance to a place. Mesh operations are full
// of "the first match" and "the last match": the answers go by index, never by nearness.
#pragma once

#include "core/cell_table.h"
#include "core/vector.h"

namespace korvane {

// The one rule for "closer than", which the searches below follow to the bit. Nothing is close
// to a point that is not a number.
inline bool isCloser(Vec3 a, Vec3 b, float distance) {
    const double x = double(a.x) - b.x, y = double(a.y) - b.y, z = double(a.z) - b.z;
    return std::sqrt(x * x + y * y + z * z) < distance;
}

class PointGrid {
public:
    // Where few points are that close to others, wide cells are quicker.
    PointGrid(std::span<const Vec3> points, float distance,
              double cellWidth = CellTable<3>::leastWidth)
        : distance_(distance), cells_(
                                   points.size(), {distance, distance, distance},
                                   [&](size_t i) { return toPlace(points[i]); }, cellWidth) {}

    // The lowest index below `end` whose point is closer to `p` than the distance and which
    // `accept(index)` takes, or -1.
    template <class Accept>
    int32_t lowest(Vec3 p, uint32_t end, Accept accept) const {
        uint32_t best = end;
        cells_.visitNear(toPlace(p), [&](std::span<const Item> items) {
            for (const Item& item : items) {
                if (item.index >= best) break;
                if (isCloser(p, toPoint(item), distance_) && accept(item.index)) best = item.index;
            }
        });
        return best == end ? -1 : int32_t(best);
    }

    // The highest such index.
    template <class Accept>
    int32_t highest(Vec3 p, uint32_t end, Accept accept) const {
        int32_t best = -1;
        cells_.visitNear(toPlace(p), [&](std::span<const Item> items) {
            auto item = std::partition_point(items.begin(), items.end(),
                                             [&](const Item& i) { return i.index < end; });
            while (item != items.begin() && int32_t((--item)->index) > best)
                if (isCloser(p, toPoint(*item), distance_) && accept(item->index))
                    best = int32_t(item->index);
        });
        return best;
    }

    // Puts all indices whose points are closer into `found`, in index order.
    void all(Vec3 p, std::vector<uint32_t>& found) const {
        found.clear();
        cells_.visitNear(toPlace(p), [&](std::span<const Item> items) {
            for (const Item& item : items)
                if (isCloser(p, toPoint(item), distance_)) found.push_back(item.index);
        });
        std::sort(found.begin(), found.end());
    }

private:
    using Item = CellTable<3>::Item;

    static CellTable<3>::Place toPlace(Vec3 p) { return {p.x, p.y, p.z}; }
    static Vec3 toPoint(const Item& i) { return {i.place[0], i.place[1], i.place[2]}; }

    float distance_;
    CellTable<3> cells_;
};

} // namespace korvane
