// A ray tree in memory: a hierarchy of boxes, cut by the surface area heuristic. The boxes of a
// node lie side by side, and so do the triangles of a leaf, so that one instruction tests all of
// them.
#pragma once

#include "core/ray_tree.h"

namespace korvane {

constexpr int maxRayTreeDepth = 64;

template <int width>
struct RayLeaf {
    alignas(4 * width) float corners[3][3][width]; // by corner and axis; no numbers for no triangle
    uint32_t triangles[width];
};

template <int width>
struct RayNode {
    static constexpr uintptr_t leafBit = 1;

    // A place without a child has a box with its low side above its high side.
    alignas(4 * width) float sides[6][width]; // low x, high x, low y, ...
    uintptr_t children[width];                // where a node is, or with `leafBit` a leaf
};

// Records that stay where they are while more are added.
template <class Record>
class RecordStore {
public:
    explicit RecordStore(size_t expected = 4) : room_(expected) {}

    Record& add() {
        if (used_ == blockSize_) {
            blockSize_ = blocks_.empty() ? room_ : std::max(room_ / 4, size_t(4));
            blocks_.push_back(std::make_unique_for_overwrite<Record[]>(blockSize_));
            used_ = 0;
        }
        return blocks_.back()[used_++];
    }

private:
    std::vector<std::unique_ptr<Record[]>> blocks_;
    size_t room_, blockSize_ = 0, used_ = 0;
};

template <int width>
struct RayTreeParts {
    RecordStore<RayNode<width>> nodes;
    RecordStore<RayLeaf<width>> leaves;
};

template <int width>
struct RayTreeLayout {
    uintptr_t root = 0; // none without triangles
    std::vector<RayTreeParts<width>> parts;
};

template <int width>
RayTreeLayout<width> layOutRayTree(std::span<const TriangleCorners> triangles);

} // namespace korvane
