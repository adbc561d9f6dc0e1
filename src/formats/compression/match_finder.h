// Finds the nearest earlier place where the next three bytes occurred.
#pragma once

#include <array>
#include <memory>

#include "formats/compression/unaligned.h"
#include "platform/bytes.h"

namespace korvane {

class MatchFinder {
public:
    static constexpr uint32_t largestWindow = 16384;

    // A position can be found while its distance is below `window`.
    MatchFinder(ByteView data, uint32_t window);
    ~MatchFinder();
    MatchFinder(const MatchFinder&) = delete;
    MatchFinder& operator=(const MatchFinder&) = delete;

    // The three bytes at a position that at least three others follow.
    uint32_t triple(size_t position) const { return load32(data_ + position) & 0xFFFFFF; }

    // The set of triples that may begin a match.
    bool isKnown(uint32_t triple) const { return memory_.known[triple / 64] >> triple % 64 & 1; }
    void addKnown(uint32_t triple) { memory_.known[triple / 64] |= uint64_t{1} << triple % 64; }

    // Positions are added in ascending order.
    void addPosition(size_t position, uint32_t triple) {
        const uint32_t place = start_ + static_cast<uint32_t>(position);
        uint32_t& head = memory_.newest[hash(triple)];
        memory_.older[place % largestWindow] = head;
        head = place;
    }

    // How far back the nearest added position with these three bytes lies, or 0.
    uint32_t findNearest(size_t position, uint32_t wanted) const {
        const uint32_t place = start_ + static_cast<uint32_t>(position);
        uint32_t candidate = memory_.newest[hash(wanted)];
        while (place - candidate < window_) {
            const uint32_t distance = place - candidate;
            if (triple(position - distance) == wanted) return distance;
            candidate = memory_.older[candidate % largestWindow];
        }
        return 0;
    }

private:
    // Kept from call to call: to clear it would take longer than to pack a small object.
    struct Memory {
        // Chains of positions whose triples share a hash, newest first. Positions count on
        // from call to call, so what an earlier one left lies outside the window.
        std::array<uint32_t, 1 << 15> newest;
        std::array<uint32_t, largestWindow> older;
        uint32_t nextStart;
        // One bit for each possible triple, all 0 between two calls.
        std::array<uint64_t, (1 << 24) / 64> known;
    };

    static Memory& memoryOfThread();
    static uint32_t hash(uint32_t triple) { return triple * 0x9E3779B1u >> 17; }

    Memory& memory_;
    const uint8_t* data_;
    size_t size_;
    uint32_t window_;
    uint32_t start_;
};

} // namespace korvane
