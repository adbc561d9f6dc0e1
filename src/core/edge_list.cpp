#include "core/edge_list.h"

#include <algorithm>
#include <bit>

namespace korvane {

EdgeList::EdgeList(size_t expectedEdges) {
    edges_.reserve(expectedEdges);
    spread(std::bit_ceil(std::max<size_t>(2 * expectedEdges, 16)));
}

// Neighbouring edges of a mesh lie in neighbouring slots, which keeps large meshes in the
// cache, while the edges around one vertex still spread over the whole table.
size_t EdgeList::slotOf(uint32_t a, uint32_t b) const {
    const size_t low = std::min(a, b), high = std::max(a, b);
    const size_t mask = slots_.size() - 1;
    size_t slot = (4 * low + (high - low) * 0x9E3779B1u) & mask;
    while (const uint32_t number = slots_[slot]) {
        const EdgeEntry& edge = edges_[number - 1];
        if ((edge.a == a && edge.b == b) || (edge.a == b && edge.b == a)) break;
        slot = (slot + 1) & mask;
    }
    return slot;
}

void EdgeList::spread(size_t slots) {
    slots_.assign(slots, 0);
    for (size_t number = 0; number < edges_.size(); ++number)
        slots_[slotOf(edges_[number].a, edges_[number].b)] = uint32_t(number + 1);
}

uint32_t EdgeList::add(uint32_t a, uint32_t b) {
    if (2 * edges_.size() >= slots_.size()) spread(2 * slots_.size());
    uint32_t& number = slots_[slotOf(a, b)];
    if (!number) {
        edges_.push_back({a, b});
        number = uint32_t(edges_.size());
    }
    return number - 1;
}

int32_t EdgeList::findEdgeInList(uint32_t a, uint32_t b) const {
    return int32_t(slots_[slotOf(a, b)]) - 1;
}

} // namespace korvane
