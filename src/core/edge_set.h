// Edges between vertices, given by their indices.
#pragma once

#include <cstdint>
#include <vector>

namespace korvane {

struct EdgeEntry {
    uint32_t a = 0, b = 0;
    uint32_t mark = 0; // free for whoever made the set
};

// One number for an edge, whichever way round it is given. Keys sort by the lower index first.
constexpr uint64_t edgeKey(uint32_t a, uint32_t b) {
    return a < b ? uint64_t(a) << 32 | b : uint64_t(b) << 32 | a;
}

// The edges of a set of triangles, apart by whether another triangle holds the reverse.
struct EdgeSet {
    std::vector<EdgeEntry> open;   // in the order in which the triangles bring them
    std::vector<EdgeEntry> closed; // in the order in which they met their reverse
};

} // namespace korvane
