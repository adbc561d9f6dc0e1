// Finds the boxes that touch a box, without a look at the others.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>
#include <vector>

#include "core/point3.h"

namespace korvane {

struct Box3 {
    static constexpr float far = std::numeric_limits<float>::infinity();
    float low[3] = {far, far, far};
    float high[3] = {-far, -far, -far};

    // Rounds outwards, and `margin` more.
    void include(Point3 p, double margin = 0) {
        for (int axis = 0; axis < 3; ++axis) {
            const double slack = margin + std::abs(p[axis]) * 1.2e-7;
            low[axis] = std::min(low[axis], float(p[axis] - slack));
            high[axis] = std::max(high[axis], float(p[axis] + slack));
        }
    }

    void include(const Box3& box) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], box.low[axis]);
            high[axis] = std::max(high[axis], box.high[axis]);
        }
    }

    bool isEmpty() const { return low[0] > high[0]; }

    bool holds(Point3 p) const {
        return low[0] <= p.x && p.x <= high[0] && low[1] <= p.y && p.y <= high[1] &&
               low[2] <= p.z && p.z <= high[2];
    }

    bool touches(const Box3& box) const {
        return low[0] <= box.high[0] && box.low[0] <= high[0] && low[1] <= box.high[1] &&
               box.low[1] <= high[1] && low[2] <= box.high[2] && box.low[2] <= high[2];
    }
};

class BoxTree {
public:
    BoxTree() = default;

    // `items` are numbers of boxes.
    BoxTree(const std::vector<Box3>& boxes, std::vector<uint32_t> items)
        : items_(std::move(items)),
          leaves_(std::bit_ceil((items_.size() + leafSize - 1) / leafSize)) {
        if (items_.empty()) return;
        sortByPlace(boxes);
        nodes_.resize(2 * leaves_);
        for (size_t i = 0; i < items_.size(); ++i) {
            itemBoxes_.push_back(boxes[items_[i]]);
            nodes_[leaves_ + i / leafSize].include(itemBoxes_.back());
        }
        for (size_t node = leaves_ - 1; node > 0; --node) {
            nodes_[node] = nodes_[2 * node];
            nodes_[node].include(nodes_[2 * node + 1]);
        }
    }

    // Calls visit(item) for every item whose box touches this one.
    template <class Visit>
    void visitTouching(const Box3& box, Visit visit) const {
        visitWhere([&](const Box3& other) { return other.touches(box); }, visit);
    }

    // The same for any shape. What `touches` a box must also touch the boxes around that one.
    template <class Touches, class Visit>
    void visitWhere(Touches touches, Visit visit) const {
        if (nodes_.empty()) return;
        size_t open[64]; // at most one for each level
        open[0] = 1;
        for (size_t count = 1; count > 0;) {
            const size_t node = open[--count];
            if (!touches(nodes_[node])) continue;
            if (node < leaves_) {
                open[count++] = 2 * node + 1;
                open[count++] = 2 * node;
            } else {
                for (size_t i = firstOf(node); i < firstOf(node + 1); ++i)
                    if (touches(itemBoxes_[i])) visit(items_[i]);
            }
        }
    }

    // Calls visit(item, otherItem) for every two items of both trees whose boxes touch.
    template <class Visit>
    void visitPairs(const BoxTree& other, Visit visit) const {
        if (nodes_.empty() || other.nodes_.empty()) return;
        std::vector<std::pair<size_t, size_t>> open{{1, 1}};
        while (!open.empty()) {
            const auto [a, b] = open.back();
            open.pop_back();
            if (!nodes_[a].touches(other.nodes_[b])) continue;
            const bool isLeafA = a >= leaves_, isLeafB = b >= other.leaves_;
            if (isLeafA && isLeafB) {
                for (size_t i = firstOf(a); i < firstOf(a + 1); ++i)
                    for (size_t j = other.firstOf(b); j < other.firstOf(b + 1); ++j)
                        if (itemBoxes_[i].touches(other.itemBoxes_[j]))
                            visit(items_[i], other.items_[j]);
            } else if (isLeafB || (!isLeafA && a <= b)) {
                open.insert(open.end(), {{2 * a, b}, {2 * a + 1, b}});
            } else {
                open.insert(open.end(), {{a, 2 * b}, {a, 2 * b + 1}});
            }
        }
    }

private:
    static constexpr size_t leafSize = 4;

    // Where the items of a leaf begin.
    size_t firstOf(size_t leaf) const {
        return std::min((leaf - leaves_) * leafSize, items_.size());
    }

    static uint64_t spreadBits(uint64_t x) {
        x = (x | x << 32) & 0x1F00000000FFFFu;
        x = (x | x << 16) & 0x1F0000FF0000FFu;
        x = (x | x << 8) & 0x100F00F00F00F00Fu;
        x = (x | x << 4) & 0x10C30C30C30C30C3u;
        return (x | x << 2) & 0x1249249249249249u;
    }

    void sortByPlace(const std::vector<Box3>& boxes) {
        Box3 all;
        for (const uint32_t item : items_) all.include(boxes[item]);
        std::vector<std::pair<uint64_t, uint32_t>> order;
        order.reserve(items_.size());
        for (const uint32_t item : items_) {
            uint64_t key = 0;
            for (int axis = 0; axis < 3; ++axis) {
                const double size = double(all.high[axis]) - all.low[axis];
                const double middle = (double(boxes[item].low[axis]) + boxes[item].high[axis]) / 2;
                const double place = size > 0 ? (middle - all.low[axis]) / size : 0;
                key |= spreadBits(uint64_t(std::clamp(place, 0.0, 1.0) * 2097151)) << axis;
            }
            order.push_back({key, item});
        }
        std::sort(order.begin(), order.end());
        for (size_t i = 0; i < items_.size(); ++i) items_[i] = order[i].second;
    }

    std::vector<uint32_t> items_;
    std::vector<Box3> itemBoxes_;
    std::vector<Box3> nodes_; // node i has the children 2i and 2i + 1; the second half are leaves
    size_t leaves_ = 0;
};

} // namespace korvane
