// Places sorted into the cells of a regular grid, in any number of dimensions, so that the
// near ones are found without a look at the others.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace korvane {

template <size_t N>
class CellGrid {
public:
    using Place = std::array<float, N>;

    // `reach` is, for each axis, how far apart two places may be that must find each other; `width`
    // is that of the cells, in reaches.
    CellGrid(const Place& reach, double width) {
        // A little more than asked, against rounding; never so little that cells lose their width.
        for (size_t axis = 0; axis < N; ++axis) {
            reach_[axis] = 1.0001 * std::clamp(double(reach[axis]), 1e-12, 1e39);
            cellsPerUnit_[axis] = 1 / (width * reach_[axis]);
        }
    }

    // A number for the cell of a place, and for each cell within reach of it. A few cells share
    // theirs.
    uint64_t cellOf(const Place& place) const {
        std::array<int64_t, N> cell;
        for (size_t axis = 0; axis < N; ++axis) cell[axis] = cellAt(place[axis], axis);
        return numberOf(cell);
    }
    template <class Visit>
    void visitCellsNear(const Place& place, Visit visit) const {
        std::array<int64_t, N> low, high;
        for (size_t axis = 0; axis < N; ++axis) {
            low[axis] = cellAt(place[axis] - reach_[axis], axis);
            high[axis] = cellAt(place[axis] + reach_[axis], axis);
        }
        // Cells are wider than twice the reach, so there are at most two on each axis.
        std::array<int64_t, N> cell = low;
        for (size_t axis = 0; axis < N;) {
            visit(numberOf(cell));
            for (axis = 0; axis < N && cell[axis] == high[axis]; ++axis) cell[axis] = low[axis];
            if (axis < N) cell[axis] = high[axis];
        }
    }

private:
    int64_t cellAt(double coordinate, size_t axis) const {
        constexpr double farthest = 1e18;
        // Many places lie at 0, so a border between cells must not.
        const double cell = coordinate * cellsPerUnit_[axis] + 0.5;
        if (!(cell > -farthest)) return -int64_t(farthest); // also what is not a number
        if (!(cell < farthest)) return int64_t(farthest);
        const int64_t whole = int64_t(cell);
        return whole - (double(whole) > cell);
    }

    static uint64_t numberOf(const std::array<int64_t, N>& cell) {
        uint64_t hash = 0;
        for (const int64_t part : cell) {
            hash = (hash ^ uint64_t(part)) * 0x9E3779B97F4A7C15u;
            hash ^= hash >> 32;
        }
        return hash;
    }

    std::array<double, N> reach_, cellsPerUnit_;
};

// Linear to build.
template <size_t N>
class CellTable {
public:
    static constexpr double leastWidth = 4;

    using Place = std::array<float, N>;

    struct Item {
        Place place;
        uint32_t index;
    };

    // `placeOf(i)` gives the place of index i below `count`. The wider the cells, the fewer have to
    // be looked at, but the more places lie in each.
    template <class PlaceOf>
    CellTable(size_t count, const Place& reach, PlaceOf placeOf, double width = leastWidth)
        : grid_(reach, width), starts_(std::bit_ceil(std::max<size_t>(count, 1)) + 1),
          items_(count) {
        std::vector<uint32_t> buckets(count);
        for (size_t i = 0; i < count; ++i) {
            buckets[i] = bucketOf(grid_.cellOf(placeOf(i)));
            ++starts_[buckets[i] + 1];
        }
        for (size_t i = 1; i < starts_.size(); ++i) starts_[i] += starts_[i - 1];
        std::vector<uint32_t> next(starts_.begin(), starts_.end() - 1);
        for (size_t i = 0; i < count; ++i)
            items_[next[buckets[i]]++] = {placeOf(i), static_cast<uint32_t>(i)};
    }

    // Calls visit(std::span<const Item>) for one cell after the other, which together hold all
    // items within reach, each once, and some farther ones. Each span is in index order.
    template <class Visit>
    void visitNear(const Place& place, Visit visit) const {
        // Two cells may share a bucket, which is then visited once.
        std::array<uint32_t, size_t{1} << N> seen;
        size_t seenCount = 0;
        grid_.visitCellsNear(place, [&](uint64_t cell) {
            const uint32_t bucket = bucketOf(cell);
            const auto end = seen.begin() + seenCount;
            if (std::find(seen.begin(), end, bucket) != end) return;
            seen[seenCount++] = bucket;
            const uint32_t start = starts_[bucket];
            if (const size_t size = starts_[bucket + 1] - start)
                visit(std::span(items_).subspan(start, size));
        });
    }

private:
    uint32_t bucketOf(uint64_t cell) const {
        return static_cast<uint32_t>(cell & (starts_.size() - 2));
    }

    CellGrid<N> grid_;
    std::vector<uint32_t> starts_; // of each bucket among the items; their number is a power of two
    std::vector<Item> items_;
};

} // namespace korvane
