#include "core/ray_tree_layout.h"

#include <algorithm>
#include <limits>

#include "platform/parallel.h"

namespace korvane {
namespace {

using Floats4 = float __attribute__((vector_size(16)));
using Mask4 = int32_t __attribute__((vector_size(16)));

constexpr float infinity = std::numeric_limits<float>::infinity();

// Below this depth ranges are halved, whatever their shape, so that no tree passes its depth.
constexpr int deepestSplitByArea = maxRayTreeDepth / 2;

Floats4 min4(Floats4 a, Floats4 b) { return a < b ? a : b; }
Floats4 max4(Floats4 a, Floats4 b) { return a > b ? a : b; }
Floats4 abs4(Floats4 a) { return Floats4(Mask4(a) & INT32_MAX); }

// x, y and z in the first three lanes.
struct Bounds {
    Floats4 low = Floats4{} + infinity, high = Floats4{} - infinity;

    void include(Floats4 from, Floats4 to) { low = min4(low, from), high = max4(high, to); }
    void include(const Bounds& other) { include(other.low, other.high); }
    float area() const {
        const Floats4 size = high - low;
        return size[0] * (size[1] + size[2]) + size[1] * size[2];
    }
};

// A triangle's box. The fourth lanes have its number, in two halves that each are a plain float.
struct Item {
    Floats4 low, high;

    uint32_t triangle() const { return uint32_t(low[3]) | uint32_t(high[3]) << 16; }
    Floats4 middle() const { return low + high; } // twice, as are all middles here
    float middle(int axis) const { return low[axis] + high[axis]; }
};

struct Range {
    std::span<Item> items;
    Bounds bounds{}, middles{};

    void include(const Item& item) {
        bounds.include(item.low, item.high);
        middles.include(item.middle(), item.middle());
    }
};

using Halves = std::pair<Range, Range>;

Range rangeOf(std::span<Item> items) {
    Range range{items};
    for (const Item& item : items) range.include(item);
    return range;
}

// Those that belong to the lower half come first. Each item is moved at most once.
template <class IsLower>
Halves partition(std::span<Item> items, IsLower isLower) {
    Range lower, upper;
    Item *left = items.data(), *right = left + items.size();
    for (;;) {
        for (; left != right && isLower(*left); ++left) lower.include(*left);
        for (; left != right && !isLower(right[-1]); --right) upper.include(right[-1]);
        if (left == right) break;
        std::swap(*left, *--right);
        lower.include(*left++);
        upper.include(*right);
    }
    const size_t count = left - items.data();
    lower.items = items.first(count);
    upper.items = items.subspan(count);
    return {lower, upper};
}

template <int width>
size_t leavesFor(size_t triangles) {
    return (triangles + width - 1) / width;
}

// At the median of the longest axis, with full leaves in the first half.
template <int width>
Halves halve(const Range& range) {
    const Floats4 size = range.middles.high - range.middles.low;
    const int axis = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
    const size_t half = leavesFor<width>(range.items.size()) / 2 * width;
    std::ranges::nth_element(range.items, range.items.begin() + ptrdiff_t(half), {},
                             [axis](const Item& item) { return item.middle(axis); });
    return {rangeOf(range.items.first(half)), rangeOf(range.items.subspan(half))};
}

// Sorts the items into slices along each axis, and cuts between the two slices where a ray can
// expect the fewest tests: the halves' areas times their leaves.
template <int width>
Halves splitByArea(const Range& range) {
    constexpr int mostSlices = 16;
    const int slices = int(std::min<size_t>(mostSlices, 4 + range.items.size() / 16));
    const Floats4 origin = range.middles.low, size = range.middles.high - origin;
    const Floats4 scale = size > 1e-30f ? float(slices) * 0.999f / size : Floats4{};

    struct Slice {
        Bounds bounds;
        size_t count = 0;
    };
    Slice all[3][mostSlices];
    for (const Item& item : range.items) {
        const Mask4 slice = __builtin_convertvector((item.middle() - origin) * scale, Mask4);
        for (int axis = 0; axis < 3; ++axis) {
            Slice& its = all[axis][slice[axis]];
            its.bounds.include(item.low, item.high);
            ++its.count;
        }
    }

    float leastCost = infinity;
    int cutAxis = 0, cut = 0;
    for (int axis = 0; axis < 3; ++axis) {
        float costAbove[mostSlices];
        Bounds above, below;
        size_t count = 0;
        for (int slice = slices - 1; slice > 0; --slice) {
            above.include(all[axis][slice].bounds);
            count += all[axis][slice].count;
            costAbove[slice] = count ? above.area() * float(leavesFor<width>(count)) : infinity;
        }
        count = 0;
        for (int slice = 1; slice < slices; ++slice) {
            below.include(all[axis][slice - 1].bounds);
            count += all[axis][slice - 1].count;
            const float cost = below.area() * float(leavesFor<width>(count)) + costAbove[slice];
            if (count && cost < leastCost) leastCost = cost, cutAxis = axis, cut = slice;
        }
    }
    if (cut == 0) return halve<width>(range);
    return partition(range.items, [axis = cutAxis, from = origin[cutAxis], by = scale[cutAxis],
                                   end = float(cut)](const Item& item) {
        return (item.middle(axis) - from) * by < end;
    });
}

// The boxes are a little larger than their triangles, for segments that run along a side.
template <int width>
void setBox(RayNode<width>& node, int place, Bounds box) {
    const Floats4 margin = max4(abs4(box.low), abs4(box.high)) * 2.4e-7f + 1e-20f;
    box = {box.low - margin, box.high + margin};
    for (int axis = 0; axis < 3; ++axis) {
        node.sides[2 * axis][place] = box.low[axis];
        node.sides[2 * axis + 1][place] = box.high[axis];
    }
}

template <int width>
RayNode<width>& addEmptyNode(RayTreeParts<width>& parts) {
    RayNode<width>& node = parts.nodes.add();
    for (int side = 0; side < 6; ++side)
        std::ranges::fill(node.sides[side], side % 2 ? -infinity : infinity);
    return node;
}

template <int width>
class Builder {
public:
    Builder(std::span<const TriangleCorners> triangles, size_t itemCount)
        : parts{RecordStore<RayNode<width>>(itemCount / (width * width / 2) + 1),
                RecordStore<RayLeaf<width>>(itemCount * 4 / (width * 3) + 1)},
          triangles_(triangles) {}

    uintptr_t add(const Range& range, int depth) {
        return range.items.size() <= width ? addLeaf(range.items) : addNode(range, depth);
    }

    uintptr_t addNode(const Range& range, int depth) {
        Range ranges[width]{range};
        const int count = divide(ranges, depth);
        RayNode<width>& node = addEmptyNode(parts);
        for (int place = 0; place < count; ++place) {
            setBox(node, place, ranges[place].bounds);
            node.children[place] = add(ranges[place], depth + 1);
        }
        return reinterpret_cast<uintptr_t>(&node);
    }

    RayTreeParts<width> parts;

private:
    // Splits the largest part, until there is one for each place or each fits a leaf.
    static int divide(Range (&ranges)[width], int depth) {
        float areas[width]{ranges[0].bounds.area()};
        int count = 1;
        for (; count < width; ++count) {
            int largest = -1;
            for (int i = 0; i < count; ++i)
                if (ranges[i].items.size() > width && (largest < 0 || areas[i] > areas[largest]))
                    largest = i;
            if (largest < 0) break;
            const Range range = ranges[largest];
            std::tie(ranges[largest], ranges[count]) =
                depth < deepestSplitByArea && range.items.size() > width ? splitByArea<width>(range)
                                                                         : halve<width>(range);
            areas[largest] = ranges[largest].bounds.area();
            areas[count] = ranges[count].bounds.area();
        }
        return count;
    }

    uintptr_t addLeaf(std::span<const Item> items) {
        constexpr float none = std::numeric_limits<float>::quiet_NaN();
        constexpr TriangleCorners missing{{{none, none, none}, {}, {}}};
        RayLeaf<width>& leaf = parts.leaves.add();
        for (size_t place = 0; place < width; ++place) {
            const bool isUsed = place < items.size();
            const uint32_t triangle = isUsed ? items[place].triangle() : 0;
            const TriangleCorners& corners = isUsed ? triangles_[triangle] : missing;
            for (int k = 0; k < 3; ++k)
                for (int axis = 0; axis < 3; ++axis)
                    leaf.corners[k][axis][place] = corners[k][axis];
            leaf.triangles[place] = triangle;
        }
        return reinterpret_cast<uintptr_t>(&leaf) | RayNode<width>::leafBit;
    }

    std::span<const TriangleCorners> triangles_;
};

// The first splits, each of which would keep one core busy while the others wait. A range that is
// small enough for one core is left whole.
struct Split {
    Range range;
    size_t halves = 0; // the place of the first of them in the list, or 0
};

template <int width>
std::vector<Split> splitOnAllCores(const Range& whole, size_t mostItems) {
    constexpr int mostRounds = 8;
    std::vector<Split> splits{{whole}};
    size_t first = 0;
    for (int round = 0; round < mostRounds; ++round) {
        std::vector<size_t> large;
        for (; first < splits.size(); ++first)
            if (splits[first].range.items.size() > mostItems) large.push_back(first);
        std::vector<Halves> halves(large.size());
        parallelFor(large.size(),
                    [&](size_t i) { halves[i] = splitByArea<width>(splits[large[i]].range); });
        for (size_t i = 0; i < large.size(); ++i) {
            splits[large[i]].halves = splits.size();
            splits.push_back({halves[i].first});
            splits.push_back({halves[i].second});
        }
    }
    return splits;
}

// The nodes of the first splits. What these left whole is built later, and noted where it belongs.
template <int width>
class Trunk {
public:
    struct Branch {
        Range range;
        int depth;
        uintptr_t* place;
    };

    explicit Trunk(std::vector<Split> splits) : splits_(std::move(splits)) {}

    uintptr_t addNode(size_t split, int depth) {
        size_t chosen[width]{split};
        int count = 1;
        for (; count < width; ++count) {
            size_t* largest = nullptr;
            for (size_t& one : std::span(chosen, count))
                if (splits_[one].halves && (!largest || areaOf(one) > areaOf(*largest)))
                    largest = &one;
            if (!largest) break;
            const size_t halves = splits_[*largest].halves;
            *largest = halves;
            chosen[count] = halves + 1;
        }
        RayNode<width>& node = addEmptyNode(parts);
        for (int place = 0; place < count; ++place) {
            const Split& its = splits_[chosen[place]];
            setBox(node, place, its.range.bounds);
            if (its.halves)
                node.children[place] = addNode(chosen[place], depth + 1);
            else
                branches.push_back({its.range, depth + 1, &node.children[place]});
        }
        return reinterpret_cast<uintptr_t>(&node);
    }

    RayTreeParts<width> parts;
    std::vector<Branch> branches;

private:
    float areaOf(size_t split) const { return splits_[split].range.bounds.area(); }

    std::vector<Split> splits_;
};

struct Items {
    std::unique_ptr<Item[]> all; // not cleared before, since that takes a third of the time
    Range range;
};

Items itemsOf(std::span<const TriangleCorners> triangles) {
    constexpr size_t grain = 16384;
    constexpr float farthest = 1e18f; // areas must stay numbers
    Items items{std::make_unique_for_overwrite<Item[]>(triangles.size()), {}};
    std::vector<Range> ranges((triangles.size() + grain - 1) / grain);
    parallelForRanges(triangles.size(), grain, [&](size_t begin, size_t end) {
        Range range;
        Item* next = &items.all[begin];
        for (size_t number = begin; number < end; ++number) {
            const auto& [a, b, c] = triangles[number];
            const Floats4 p{a.x, a.y, a.z}, q{b.x, b.y, b.z}, r{c.x, c.y, c.z};
            const Mask4 isSound =
                (abs4(p) < farthest) & (abs4(q) < farthest) & (abs4(r) < farthest);
            if (!(isSound[0] & isSound[1] & isSound[2])) continue;
            Item item{min4(min4(p, q), r), max4(max4(p, q), r)};
            item.low[3] = float(number & 0xffff);
            item.high[3] = float(number >> 16);
            range.include(item);
            *next++ = item;
        }
        range.items = {&items.all[begin], next};
        ranges[begin / grain] = range;
    });

    Item* end = items.all.get();
    for (const Range& range : ranges) {
        if (end != range.items.data()) std::ranges::copy(range.items, end);
        end += range.items.size();
        items.range.bounds.include(range.bounds);
        items.range.middles.include(range.middles);
    }
    items.range.items = {items.all.get(), end};
    return items;
}

} // namespace

template <int width>
RayTreeLayout<width> layOutRayTree(std::span<const TriangleCorners> triangles) {
    constexpr size_t worthSharing = 8192, branchCount = 64;
    const Items items = itemsOf(triangles);
    const size_t count = items.range.items.size();
    if (count == 0) return {};

    RayTreeLayout<width> tree;
    if (count < worthSharing) {
        Builder<width> builder(triangles, count);
        tree.root = builder.addNode(items.range, 0);
        tree.parts.push_back(std::move(builder.parts));
        return tree;
    }

    Trunk<width> trunk(splitOnAllCores<width>(items.range, count / branchCount));
    tree.root = trunk.addNode(0, 0);
    tree.parts.resize(trunk.branches.size());
    parallelFor(trunk.branches.size(), [&](size_t i) {
        const auto& branch = trunk.branches[i];
        Builder<width> builder(triangles, branch.range.items.size());
        *branch.place = builder.add(branch.range, branch.depth);
        tree.parts[i] = std::move(builder.parts);
    });
    tree.parts.push_back(std::move(trunk.parts));
    return tree;
}

template RayTreeLayout<4> layOutRayTree<4>(std::span<const TriangleCorners>);
template RayTreeLayout<8> layOutRayTree<8>(std::span<const TriangleCorners>);

} // namespace korvane
