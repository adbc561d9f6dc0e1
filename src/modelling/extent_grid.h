// Sorts what a light sees into cells across its view, so that a point meets only the few things
// that may stand between it and the light.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

namespace korvane {

// Across the view, and along it.
struct ViewPoint {
    float x, y, depth;
};

struct ViewExtent {
    static constexpr float far = std::numeric_limits<float>::infinity();
    std::array<float, 2> low{far, far}, high{-far, -far};
    float nearest = far;
    uint32_t item = 0;

    bool isEmpty() const { return !(low[0] <= high[0] && low[1] <= high[1]); }

    // Without a branch: its answers follow no pattern.
    bool covers(ViewPoint p) const {
        return int(low[0] <= p.x) & int(p.x <= high[0]) & int(low[1] <= p.y) & int(p.y <= high[1]) &
               int(nearest <= p.depth);
    }
};

class ExtentGrid {
public:
    ExtentGrid() = default;
    explicit ExtentGrid(const std::vector<ViewExtent>& extents);

    // All that cover the point, and some more.
    std::span<const ViewExtent> near(ViewPoint p) const {
        if (grids_.empty()) return {};
        const Cell* cell = &cellAt(grids_[0], p);
        while (cell->count == finerGrid) cell = &cellAt(grids_[cell->first], p);
        return {entries_.data() + cell->first, cell->count};
    }

    // Appends the items that overlap `area` across the view, some of them several times.
    void findOverlapping(const ViewExtent& area, std::vector<uint32_t>& items) const;

private:
    static constexpr uint32_t finerGrid = ~0u;

    struct Cell {
        uint32_t first = 0, count = 0; // among the entries, or the number of a finer grid
    };

    // The outer cells reach on without end.
    struct Grid {
        std::array<float, 2> low{}, cellsPerUnit{};
        uint32_t side = 1, firstCell = 0;

        uint32_t lineOf(int axis, float place) const {
            const float line = (place - low[axis]) * cellsPerUnit[axis];
            return uint32_t(std::min(std::max(0.0f, line), float(side - 1)));
        }

        template <class Visit>
        void visitCells(const ViewExtent& extent, Visit visit) const;
    };

    const Cell& cellAt(const Grid& grid, ViewPoint p) const {
        return cells_[grid.firstCell + grid.lineOf(1, p.y) * grid.side + grid.lineOf(0, p.x)];
    }

    static Grid chooseGrid(std::span<const ViewExtent> extents, const ViewExtent& area);
    void fill(Grid grid, std::span<const ViewExtent> extents, int level);
    void findIn(const Grid& grid, const ViewExtent& area, std::vector<uint32_t>& items) const;

    std::vector<Grid> grids_;
    std::vector<Cell> cells_;
    std::vector<ViewExtent> entries_;
};

} // namespace korvane
