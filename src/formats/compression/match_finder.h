// Finds the nearest earlier place where the next three bytes occurred.
#pragma once

#include <algorithm>
#include <array>
#include <memory>

#include "formats/compression/unaligned.h"
#include "platform/bytes.h"

namespace korvane {

class MatchFinder {
public:
    static constexpr uint32_t largestWindow = 16384;

    // A position can be found while its distance is below `window`.
    MatchFinder(ByteView data, uint32_t window)
        : memory_(borrowMemory(data.size())), data_(data), window_(window),
          start_(static_cast<uint32_t>(memory_.nextStart - data.size() - largestWindow)) {}
    ~MatchFinder() { giveBack(memory_, data_); }
    MatchFinder(const MatchFinder&) = delete;
    MatchFinder& operator=(const MatchFinder&) = delete;

    // The three bytes from a position on. A fourth must follow them.
    uint32_t triple(size_t position) const { return tripleAt(data_, position); }

    // The set of triples that may begin a match.
    bool isKnown(uint32_t triple) const { return memory_.known[triple / 64] >> triple % 64 & 1; }
    void addKnown(uint32_t triple) { memory_.known[triple / 64] |= uint64_t{1} << triple % 64; }

    // How far back the nearest position with these three bytes lies, or 0. The first position of
    // all is never found. Who asks goes forward.
    uint32_t findNearest(size_t position, uint32_t wanted) {
        while (position >= linked_) linkMore();
        const uint32_t place = start_ + static_cast<uint32_t>(position);
        uint32_t candidate = memory_.older[place % olderCount];
        while (place - candidate < window_) {
            const uint32_t distance = place - candidate;
            if (triple(position - distance) == wanted) return distance;
            candidate = memory_.older[candidate % olderCount];
        }
        return 0;
    }

private:
    // Positions join the chains ahead of who asks, and must not overwrite what the window shows.
    static constexpr uint32_t linksAhead = 1024, olderCount = 2 * largestWindow;

    // Kept from call to call: to clear it would take longer than to pack a small object.
    struct Memory {
        // Chains of positions whose triples share a hash, newest first. Positions count on
        // from call to call, so what an earlier one left lies outside the window.
        std::array<uint32_t, 1 << 17> newest{};
        std::array<uint32_t, olderCount> older{};
        uint64_t nextStart = largestWindow;
        // One bit for each possible triple, all 0 between two calls.
        std::array<uint64_t, (1 << 24) / 64> known{};
    };

    // Many at once: one at a time, each would wait until the match before it is known.
    void linkMore() {
        const size_t end = std::min(linked_ + linksAhead, data_.size() - 3);
        for (; linked_ < end; ++linked_) {
            const uint32_t place = start_ + static_cast<uint32_t>(linked_);
            uint32_t& newest = memory_.newest[hash(triple(linked_))];
            memory_.older[place % olderCount] = newest;
            newest = place;
        }
    }

    static uint32_t tripleAt(ByteView data, size_t position) {
        return load32(data.data() + position) & 0xFFFFFF;
    }

    // Static, so that a finder's own members can stay in registers.
    static Memory& borrowMemory(size_t size);
    static void giveBack(Memory& memory, ByteView data);
    static uint32_t hash(uint32_t triple) { return triple * 0x9E3779B1u >> 15; }

    Memory& memory_;
    ByteView data_;
    uint32_t window_;
    uint32_t start_;
    size_t linked_ = 1; // the first position that is not in the chains yet
};

} // namespace korvane
