#include "core/boundary.h"

namespace korvane {

EdgeSet findBoundary(std::span<const Triangle> triangles) {
    constexpr uint32_t none = ~0u;
    struct Waiting {
        uint32_t first = none, last = none; // open entries of one edge, all in one direction
    };
    EdgeList edges(triangles.size() * 3 / 2);
    std::vector<Waiting> waiting;
    std::vector<EdgeEntry> added;
    std::vector<uint32_t> next; // the entry of the same edge that was added after this one
    std::vector<bool> isClosed;
    added.reserve(triangles.size() * 3 / 2);
    next.reserve(triangles.size() * 3 / 2);
    EdgeSet set;

    for (const Triangle& corners : triangles) {
        for (int edge = 0; edge < 3; ++edge) {
            const uint32_t a = corners[edge], b = corners[(edge + 1) % 3];
            if (a == b) continue;
            const uint32_t number = edges.add(a, b);
            if (number == waiting.size()) waiting.emplace_back();
            Waiting& same = waiting[number];
            if (same.first != none && added[same.first].a == b) {
                set.closed.push_back(added[same.first]);
                isClosed[same.first] = true;
                same.first = next[same.first];
                continue;
            }
            const uint32_t entry = uint32_t(added.size());
            (same.first == none ? same.first : next[same.last]) = entry;
            same.last = entry;
            added.push_back({a, b});
            next.push_back(none);
            isClosed.push_back(false);
        }
    }

    for (size_t entry = 0; entry < added.size(); ++entry)
        if (!isClosed[entry]) set.open.push_back(added[entry]);
    return set;
}

} // namespace korvane
