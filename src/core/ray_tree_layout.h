// A ray tree in memory: a hierarchy of boxes, cut by the surface area heuristic, with four boxes to
// a node and four triangles to a leaf, laid side by side so that one instruction tests all four.
#pragma once

#include "core/ray_tree.h"

namespace korvane {

using Floats4 = float __attribute__((vector_size(16)));
using Mask4 = int32_t __attribute__((vector_size(16)));

inline Floats4 min4(Floats4 a, Floats4 b) { return a < b ? a : b; }
inline Floats4 max4(Floats4 a, Floats4 b) { return a > b ? a : b; }
inline Floats4 abs4(Floats4 a) { return Floats4(Mask4(a) & INT32_MAX); }
inline Floats4 spread4(float value) { return Floats4{value, value, value, value}; }

struct RayTreeLayout {
    static constexpr int width = 4;
    static constexpr int maxDepth = 64;
    static constexpr uint32_t leafBit = 1u << 31;

    // A place without a child has a box with its low side above its high side.
    struct Node {
        Floats4 sides[6];         // low x, high x, low y, ...
        uint32_t children[width]; // a node, or `leafBit` and a leaf
    };

    struct Leaf {
        Floats4 corners[3][3]; // by corner and axis; no numbers where a triangle is missing
        uint32_t triangles[width];
    };

    std::vector<Node> nodes; // the first is the root
    std::vector<Leaf> leaves;
};

RayTreeLayout layOutRayTree(std::span<const TriangleCorners> triangles);

} // namespace korvane
