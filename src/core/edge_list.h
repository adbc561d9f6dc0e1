// Undirected edges, numbered in the order in which they are first met. The operations that
// put a vertex on every edge, or collect the edges of a mesh, count on that order.
#pragma once

#include <cstddef>

#include "core/edge_set.h"

namespace korvane {

class EdgeList {
public:
    explicit EdgeList(size_t expectedEdges = 0);

    // The number of the edge between a and b, which is appended as (a, b) when neither
    // direction has been met before.
    uint32_t add(uint32_t a, uint32_t b);

    // The number of the edge, or -1.
    int32_t findEdgeInList(uint32_t a, uint32_t b) const;

    const std::vector<EdgeEntry>& edges() const { return edges_; }

private:
    size_t slotOf(uint32_t a, uint32_t b) const;
    void spread(size_t slots);

    std::vector<EdgeEntry> edges_;
    std::vector<uint32_t> slots_; // edge number + 1, 0 free; a power of two, at most half full
};

} // namespace korvane
