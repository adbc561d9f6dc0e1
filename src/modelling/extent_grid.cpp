#include "modelling/extent_grid.h"

#include <cmath>
#include <utility>

namespace korvane {
namespace {

constexpr size_t maxEntriesPerExtent = 8; // in one grid
constexpr uint32_t crowdedCell = 48;
constexpr uint32_t leastFinerSide = 6; // a coarser grid would not thin the crowd out
constexpr int maxLevel = 2;

} // namespace

template <class Visit>
void ExtentGrid::Grid::visitCells(const ViewExtent& extent, Visit visit) const {
    const uint32_t left = lineOf(0, extent.low[0]), right = lineOf(0, extent.high[0]);
    for (uint32_t y = lineOf(1, extent.low[1]), last = lineOf(1, extent.high[1]); y <= last; ++y)
        for (uint32_t x = left; x <= right; ++x) visit(firstCell + y * side + x);
}

// As fine as it can be without entering large extents into too many cells.
ExtentGrid::Grid ExtentGrid::chooseGrid(std::span<const ViewExtent> extents,
                                        const ViewExtent& area) {
    Grid grid{.low = area.low};
    for (grid.side = 1 + uint32_t(2 * std::sqrt(extents.size()));; grid.side = grid.side * 3 / 4) {
        for (int axis = 0; axis < 2; ++axis)
            grid.cellsPerUnit[axis] = grid.side / std::max(area.high[axis] - area.low[axis], 1e-9f);
        size_t entries = 0;
        for (const ViewExtent& e : extents)
            entries += size_t(grid.lineOf(0, e.high[0]) - grid.lineOf(0, e.low[0]) + 1) *
                       (grid.lineOf(1, e.high[1]) - grid.lineOf(1, e.low[1]) + 1);
        if (entries <= maxEntriesPerExtent * extents.size()) return grid;
    }
}

ExtentGrid::ExtentGrid(const std::vector<ViewExtent>& extents) {
    if (extents.empty()) return;
    ViewExtent all;
    for (const ViewExtent& extent : extents) {
        for (int axis = 0; axis < 2; ++axis) {
            all.low[axis] = std::min(all.low[axis], extent.low[axis]);
            all.high[axis] = std::max(all.high[axis], extent.high[axis]);
        }
    }
    fill(chooseGrid(extents, all), extents, 0);
}

void ExtentGrid::fill(Grid grid, std::span<const ViewExtent> extents, int level) {
    grid.firstCell = uint32_t(cells_.size());
    grids_.push_back(grid);
    const uint32_t cellCount = grid.side * grid.side;
    cells_.resize(cells_.size() + cellCount);
    for (const ViewExtent& extent : extents)
        grid.visitCells(extent, [&](uint32_t cell) { ++cells_[cell].count; });
    uint32_t end = uint32_t(entries_.size());
    for (Cell& cell : std::span(cells_).last(cellCount)) {
        cell.first = end;
        end += std::exchange(cell.count, 0);
    }
    entries_.resize(end);
    for (const ViewExtent& extent : extents)
        grid.visitCells(extent, [&](uint32_t cell) {
            entries_[cells_[cell].first + cells_[cell].count++] = extent;
        });

    // A village on a wide plain falls into a single cell.
    for (uint32_t i = 0; i < cellCount && level < maxLevel; ++i) {
        const Cell cell = cells_[grid.firstCell + i];
        if (cell.count < crowdedCell) continue;
        const auto first = entries_.begin() + cell.first;
        const std::vector<ViewExtent> crowd(first, first + cell.count);
        const uint32_t lines[]{i % grid.side, i / grid.side};
        ViewExtent area;
        for (int axis = 0; axis < 2; ++axis) {
            area.low[axis] = grid.low[axis] + lines[axis] / grid.cellsPerUnit[axis];
            area.high[axis] = grid.low[axis] + (lines[axis] + 1) / grid.cellsPerUnit[axis];
        }
        const Grid finer = chooseGrid(crowd, area);
        if (finer.side < leastFinerSide) continue;
        cells_[grid.firstCell + i] = {uint32_t(grids_.size()), finerGrid};
        fill(finer, crowd, level + 1);
    }
}

void ExtentGrid::findOverlapping(const ViewExtent& area, std::vector<uint32_t>& items) const {
    if (!grids_.empty() && !area.isEmpty()) findIn(grids_[0], area, items);
}

void ExtentGrid::findIn(const Grid& grid, const ViewExtent& area,
                        std::vector<uint32_t>& items) const {
    grid.visitCells(area, [&](uint32_t number) {
        const Cell cell = cells_[number];
        if (cell.count == finerGrid) return findIn(grids_[cell.first], area, items);
        for (const ViewExtent& e : std::span(entries_).subspan(cell.first, cell.count))
            if (e.low[0] <= area.high[0] && area.low[0] <= e.high[0] && e.low[1] <= area.high[1] &&
                area.low[1] <= e.high[1])
                items.push_back(e.item);
    });
}

} // namespace korvane
