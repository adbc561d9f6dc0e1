#include "core/ray_tree_layout.h"

#include <algorithm>
#include <limits>

#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr int width = RayTreeLayout::width;
constexpr float infinity = std::numeric_limits<float>::infinity();

// Below this depth ranges are halved, whatever their shape, so that no tree passes `maxDepth`.
constexpr int deepestSplitByArea = RayTreeLayout::maxDepth / 2;

// x, y and z in the first three lanes.
struct Bounds {
    Floats4 low = spread4(infinity), high = spread4(-infinity);

    void include(Floats4 from, Floats4 to) { low = min4(low, from), high = max4(high, to); }
    void include(const Bounds& other) { include(other.low, other.high); }
    Floats4 middle() const { return low * 0.5f + high * 0.5f; }
    float area() const {
        const Floats4 size = high - low;
        return size[0] * (size[1] + size[2]) + size[1] * size[2];
    }
};

struct Item {
    Bounds bounds;
    uint32_t triangle;
};

struct Range {
    std::span<Item> items;
    Bounds bounds, middles;

    void include(const Item& item) {
        bounds.include(item.bounds);
        middles.include(item.bounds.middle(), item.bounds.middle());
    }
};

Range rangeOf(std::span<Item> items) {
    Range range{items, {}, {}};
    for (const Item& item : items) range.include(item);
    return range;
}

size_t leavesFor(size_t triangles) { return (triangles + width - 1) / width; }

// At the median of the longest axis, with full leaves in the first half.
std::pair<Range, Range> halve(const Range& range) {
    const Floats4 size = range.middles.high - range.middles.low;
    const int axis = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
    const size_t half = leavesFor(range.items.size()) / 2 * width;
    std::ranges::nth_element(range.items, range.items.begin() + ptrdiff_t(half), {},
                             [axis](const Item& item) { return item.bounds.middle()[axis]; });
    return {rangeOf(range.items.first(half)), rangeOf(range.items.subspan(half))};
}

// Sorts the items into slices along each axis, and cuts between the two slices where a ray can
// expect the fewest tests: the halves' areas times their leaves.
std::pair<Range, Range> splitByArea(const Range& range) {
    constexpr int mostSlices = 16;
    const int slices = int(std::min<size_t>(mostSlices, 4 + range.items.size() / 16));
    const Floats4 size = range.middles.high - range.middles.low;
    const Floats4 scale = size > 1e-30f ? float(slices) * 0.999f / size : Floats4{};
    const auto sliceOf = [&](const Item& item) {
        return __builtin_convertvector((item.bounds.middle() - range.middles.low) * scale, Mask4);
    };

    Bounds bounds[3][mostSlices];
    size_t counts[3][mostSlices]{};
    for (const Item& item : range.items) {
        const Mask4 slice = sliceOf(item);
        for (int axis = 0; axis < 3; ++axis) {
            bounds[axis][slice[axis]].include(item.bounds);
            ++counts[axis][slice[axis]];
        }
    }

    float leastCost = infinity;
    int cutAxis = 0, cut = 0;
    for (int axis = 0; axis < 3; ++axis) {
        float costAbove[mostSlices];
        Bounds above, below;
        size_t count = 0;
        for (int slice = slices - 1; slice > 0; --slice) {
            above.include(bounds[axis][slice]);
            count += counts[axis][slice];
            costAbove[slice] = count ? above.area() * float(leavesFor(count)) : infinity;
        }
        count = 0;
        for (int slice = 1; slice < slices; ++slice) {
            below.include(bounds[axis][slice - 1]);
            count += counts[axis][slice - 1];
            const float cost = below.area() * float(leavesFor(count)) + costAbove[slice];
            if (count && cost < leastCost) leastCost = cost, cutAxis = axis, cut = slice;
        }
    }
    if (cut == 0) return halve(range);

    const auto upper = std::partition(range.items.begin(), range.items.end(),
                                      [&](const Item& item) { return sliceOf(item)[cutAxis] < cut; });
    return {rangeOf({range.items.begin(), upper}), rangeOf({upper, range.items.end()})};
}

// A part of the tree that is left to be built on another core.
struct Branch {
    Range range;
    int depth;
    uint32_t parent;
    int place;
};

class Builder {
public:
    // Ranges of at most `branchSize` triangles become `branches`; with 0 all is built here.
    Builder(std::span<const TriangleCorners> triangles, size_t branchSize)
        : triangles_(triangles), branchSize_(branchSize) {}

    RayTreeLayout layout;
    std::vector<Branch> branches;

    uint32_t addNode(const Range& range, int depth) {
        Range parts[width]{range};
        const int count = divide(parts, depth);
        const auto number = uint32_t(layout.nodes.size());
        layout.nodes.push_back(nodeAround(parts));
        for (int place = 0; place < count; ++place) {
            const Range& part = parts[place];
            uint32_t child = 0;
            if (part.items.size() <= width)
                child = addLeaf(part.items);
            else if (part.items.size() <= branchSize_)
                branches.push_back({part, depth + 1, number, place});
            else
                child = addNode(part, depth + 1);
            layout.nodes[number].children[place] = child;
        }
        return number;
    }

private:
    // Splits the largest part, until there are four or each fits a leaf.
    static int divide(Range (&parts)[width], int depth) {
        const bool byArea = depth < deepestSplitByArea;
        int count = 1;
        for (; count < width; ++count) {
            Range* largest = nullptr;
            for (Range& part : std::span(parts, count))
                if (part.items.size() > width &&
                    (!largest || part.bounds.area() > largest->bounds.area()))
                    largest = &part;
            if (!largest) break;
            std::tie(*largest, parts[count]) = byArea && largest->items.size() > 2 * width
                                                   ? splitByArea(*largest)
                                                   : halve(*largest);
        }
        return count;
    }

    // The boxes are a little larger than their triangles, for segments that run along a side.
    static RayTreeLayout::Node nodeAround(const Range (&parts)[width]) {
        RayTreeLayout::Node node{};
        for (int place = 0; place < width; ++place) {
            Bounds box = parts[place].bounds;
            if (!parts[place].items.empty()) {
                const Floats4 margin = max4(abs4(box.low), abs4(box.high)) * 2.4e-7f + 1e-20f;
                box = {box.low - margin, box.high + margin};
            }
            for (int axis = 0; axis < 3; ++axis) {
                node.sides[2 * axis][place] = box.low[axis];
                node.sides[2 * axis + 1][place] = box.high[axis];
            }
        }
        return node;
    }

    uint32_t addLeaf(std::span<const Item> items) {
        constexpr float none = std::numeric_limits<float>::quiet_NaN();
        constexpr TriangleCorners missing{{{none, none, none}, {}, {}}};
        RayTreeLayout::Leaf& leaf = layout.leaves.emplace_back();
        for (size_t place = 0; place < width; ++place) {
            const bool isUsed = place < items.size();
            if (isUsed) leaf.triangles[place] = items[place].triangle;
            const TriangleCorners& corners = isUsed ? triangles_[items[place].triangle] : missing;
            for (int k = 0; k < 3; ++k)
                for (int axis = 0; axis < 3; ++axis)
                    leaf.corners[k][axis][place] = corners[k][axis];
        }
        return uint32_t(layout.leaves.size() - 1) | RayTreeLayout::leafBit;
    }

    std::span<const TriangleCorners> triangles_;
    size_t branchSize_;
};

std::vector<Item> itemsOf(std::span<const TriangleCorners> triangles) {
    constexpr float farthest = 1e18f; // areas must stay numbers
    std::vector<Item> items;
    items.reserve(triangles.size());
    for (uint32_t number = 0; number < triangles.size(); ++number) {
        Item item{{}, number};
        Mask4 isSound = ~Mask4{};
        for (const Vec3& corner : triangles[number]) {
            const Floats4 point{corner.x, corner.y, corner.z, 0};
            item.bounds.include(point, point);
            isSound &= abs4(point) < farthest;
        }
        if (isSound[0] & isSound[1] & isSound[2]) items.push_back(item);
    }
    return items;
}

void graft(RayTreeLayout& tree, const Branch& branch, const RayTreeLayout& grown) {
    const auto firstNode = uint32_t(tree.nodes.size()), firstLeaf = uint32_t(tree.leaves.size());
    tree.nodes[branch.parent].children[branch.place] = firstNode;
    for (RayTreeLayout::Node node : grown.nodes) {
        for (uint32_t& child : node.children)
            child += child & RayTreeLayout::leafBit ? firstLeaf : firstNode;
        tree.nodes.push_back(node);
    }
    tree.leaves.insert(tree.leaves.end(), grown.leaves.begin(), grown.leaves.end());
}

} // namespace

RayTreeLayout layOutRayTree(std::span<const TriangleCorners> triangles) {
    constexpr size_t worthSharing = 8192, branchCount = 16;
    std::vector<Item> items = itemsOf(triangles);
    if (items.empty()) return {};

    Builder trunk(triangles, items.size() < worthSharing ? 0 : items.size() / branchCount);
    trunk.addNode(rangeOf(items), 0);

    std::vector<RayTreeLayout> grown(trunk.branches.size());
    parallelFor(grown.size(), [&](size_t i) {
        Builder builder(triangles, 0);
        builder.layout.leaves.reserve(trunk.branches[i].range.items.size() / (width - 1));
        builder.addNode(trunk.branches[i].range, trunk.branches[i].depth);
        grown[i] = std::move(builder.layout);
    });

    RayTreeLayout tree = std::move(trunk.layout);
    size_t leafCount = tree.leaves.size();
    for (const RayTreeLayout& branch : grown) leafCount += branch.leaves.size();
    tree.leaves.reserve(leafCount);
    for (size_t i = 0; i < grown.size(); ++i) graft(tree, trunk.branches[i], grown[i]);
    return tree;
}

} // namespace korvane
