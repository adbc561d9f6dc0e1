// Finds the nearest of many points, however far it is.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "core/vector.h"

namespace korvane {

class PointTree {
public:
    // Points that are no numbers are never found.
    explicit PointTree(std::span<const Vec3> points);

    // The index of the nearest point that is closer than `reach` and which `accept(index)` takes,
    // or -1. Of equally near points the lowest index counts.
    template <class Accept>
    int32_t nearest(Vec3 p, float reach, Accept accept) const {
        Best best{reach * reach};
        search(0, items_.size(), p, accept, best);
        return best.index;
    }

    int32_t nearest(Vec3 p) const {
        return nearest(p, std::numeric_limits<float>::infinity(), [](int32_t) { return true; });
    }

private:
    // A range longer than a leaf is divided at its middle item, across that item's axis.
    struct Item {
        Vec3 point;
        int32_t index = 0;
        int32_t axis = 0;
    };
    struct Best {
        float square = 0;
        int32_t index = -1;
    };
    static constexpr size_t leafSize = 12;

    void divide(size_t begin, size_t end);

    template <class Accept>
    void search(size_t begin, size_t end, Vec3 p, Accept& accept, Best& best) const {
        const auto weigh = [&](const Item& item) {
            const float square = dotVec3(item.point - p, item.point - p);
            if ((square < best.square || (square == best.square && item.index < best.index)) &&
                accept(item.index))
                best = {square, item.index};
        };
        if (end - begin <= leafSize) {
            for (size_t i = begin; i < end; ++i) weigh(items_[i]);
            return;
        }
        const size_t middle = (begin + end) / 2;
        const Item& item = items_[middle];
        const float across = p[item.axis] - item.point[item.axis];
        const bool low = across < 0;
        search(low ? begin : middle + 1, low ? middle : end, p, accept, best);
        if (!(across * across <= best.square)) return;
        weigh(item);
        search(low ? middle + 1 : begin, low ? end : middle, p, accept, best);
    }

    std::vector<Item> items_;
};

} // namespace korvane
