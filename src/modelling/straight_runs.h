// Finds the points that a mesh of flat regions can do without: those on a straight run between the
// same two neighbours in every region that has them on its outline.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {

class StraightRuns {
public:
    // For every edge of every outline.
    void addEdge(uint32_t a, uint32_t b) {
        link(a, b, 1);
        link(b, a, -1);
    }

    void reset(size_t points) { links_.assign(points, {}); }

    // On the border of an open mesh, these points stay for the corners of another one that joins
    // there. None are named: they go like all others.
    void dropPoints(const std::vector<Point3>& places, const std::vector<bool>& staysOnBorder = {},
                    double rounding = precision.weldEpsilon);

    bool isDropped(uint32_t point) const { return isDropped_[point]; }

    // Returns whether the point was dropped.
    bool restore(uint32_t point) {
        const bool wasDropped = isDropped_[point];
        isDropped_[point] = false;
        return wasDropped;
    }

    // The next point that stays after the edge from a to b.
    uint32_t endOfRun(uint32_t a, uint32_t b) const {
        while (isDropped_[b]) {
            const auto& ends = links_[b].ends;
            const uint32_t next = ends[0] == a ? ends[1] : ends[0];
            a = b;
            b = next;
        }
        return b;
    }

private:
    struct Links {
        std::array<uint32_t, 2> ends{~0u, ~0u};
        uint32_t count = 0;  // of different neighbours, as far as 3
        int32_t balance = 0; // of the edges to the first one: 0 when they run both ways
    };

    void link(uint32_t from, uint32_t to, int32_t direction) {
        Links& at = links_[from];
        if (at.count > 2 || at.ends[1] == to) return;
        if (at.count == 0 || at.ends[0] == to) at.balance += direction;
        if (at.ends[0] == to) return;
        if (at.count < 2) at.ends[at.count] = to;
        ++at.count;
    }

    std::vector<Links> links_;
    std::vector<bool> isDropped_;
};

} // namespace korvane
