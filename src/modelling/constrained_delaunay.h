// Triangulates what a set of straight edges in a plane encloses, without new points. All decisions
// are exact on a fine grid over the points, so it ends on any input.
//
// Points enter one by one, with Lawson's edge flips; a given edge then clears the cells that it
// crosses, and both sides are filled anew (Anglada, "An improved incremental algorithm for
// constructing restricted Delaunay triangulations", 1997).
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "core/edge_map.h"

namespace korvane {

struct PlanePoint {
    double x = 0, y = 0;
};

// Keeps its memory from one call to the next.
class ConstrainedDelaunay {
public:
    using Edge = std::array<uint32_t, 2>; // the inside lies to its left

    // Appends triangles that run counter-clockwise, with every edge on their boundary as it is
    // given and no other. False, with nothing appended, when no triangles can do that: edges
    // cross, a point lies on an edge or on another, the boundary is not closed or runs against
    // itself.
    bool fill(std::span<const PlanePoint> points, std::span<const Edge> edges,
              std::vector<Triangle>& triangles);

private:
    struct GridPoint {
        int64_t x = 0, y = 0;
    };

    enum Side : uint8_t { free, inner, outer }; // of an edge that was given

    // Counter-clockwise. Entry i of `across` and `sides` belongs to the edge opposite corner i.
    struct Cell {
        std::array<uint32_t, 3> corners{};
        std::array<uint32_t, 3> across{};
        std::array<Side, 3> sides{};
    };

    struct CellEdge {
        uint64_t key = 0; // of its ends
        uint32_t cell = 0;
        uint32_t slot = 0;
    };

    void placePoints(std::span<const PlanePoint> points, std::span<const Edge> edges);
    void insertPoint(uint32_t point);
    void makeDelaunay(uint32_t point);
    bool insertEdge(uint32_t a, uint32_t b);
    void fillBesideEdge(uint32_t a, uint32_t b, const std::vector<uint32_t>& chain);
    void linkCavity();
    bool findInside();

    int64_t turn(uint32_t a, uint32_t b, uint32_t c) const;
    bool isInCircle(uint32_t a, uint32_t b, uint32_t c, uint32_t point) const;
    int slotOf(uint32_t cell, uint32_t corner) const;
    int slotTowards(uint32_t cell, uint32_t neighbour) const;
    void setCell(uint32_t cell, std::array<uint32_t, 3> corners);

    std::vector<GridPoint> points_; // first the four corners of a frame around the others
    std::vector<uint32_t> numbers_; // of each given point among them
    std::vector<std::pair<uint64_t, uint32_t>> order_;
    std::vector<Cell> cells_;
    std::vector<uint32_t> cellAt_; // one cell at each point
    std::vector<uint32_t> stack_;
    std::vector<uint8_t> state_; // of each cell while the inside is looked for
    uint32_t lastCell_ = 0;
    bool hasTwins_ = false;

    // While an edge is inserted: the cells that it crosses, the points on both sides of it, the
    // edges around the cells, and the given edges among them.
    std::vector<uint32_t> crossed_, left_, right_;
    size_t reused_ = 0;
    std::vector<CellEdge> rim_;
    std::vector<std::pair<Edge, Side>> rimSides_;
};

} // namespace korvane
