#include "modelling/constrained_delaunay.h"

#include <algorithm>
#include <cmath>

namespace korvane {
namespace {

__extension__ typedef __int128 Wide;

constexpr uint32_t none = ~0u;
constexpr int gridBits = 29;

uint64_t spreadBits(uint64_t x) {
    x = (x | x << 16) & 0x0000FFFF0000FFFFu;
    x = (x | x << 8) & 0x00FF00FF00FF00FFu;
    x = (x | x << 4) & 0x0F0F0F0F0F0F0F0Fu;
    x = (x | x << 2) & 0x3333333333333333u;
    return (x | x << 1) & 0x5555555555555555u;
}

} // namespace

// Twice the area of a-b-c, positive when it runs counter-clockwise.
int64_t ConstrainedDelaunay::turn(uint32_t a, uint32_t b, uint32_t c) const {
    const GridPoint p = points_[a], q = points_[b], r = points_[c];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
}

bool ConstrainedDelaunay::isInCircle(uint32_t a, uint32_t b, uint32_t c, uint32_t point) const {
    const GridPoint d = points_[point];
    const int64_t ax = points_[a].x - d.x, ay = points_[a].y - d.y;
    const int64_t bx = points_[b].x - d.x, by = points_[b].y - d.y;
    const int64_t cx = points_[c].x - d.x, cy = points_[c].y - d.y;
    const int64_t bc = bx * cy - by * cx, ca = cx * ay - cy * ax, ab = ax * by - ay * bx;
    const int64_t a2 = ax * ax + ay * ay, b2 = bx * bx + by * by, c2 = cx * cx + cy * cy;
    const double x = double(a2) * double(bc), y = double(b2) * double(ca),
                 z = double(c2) * double(ab);
    const double sum = x + y + z;
    if (std::abs(sum) > 1e-14 * (std::abs(x) + std::abs(y) + std::abs(z))) return sum > 0;
    return Wide(a2) * bc + Wide(b2) * ca + Wide(c2) * ab > 0;
}

int ConstrainedDelaunay::slotOf(uint32_t cell, uint32_t corner) const {
    const auto& corners = cells_[cell].corners;
    return corners[0] == corner ? 0 : corners[1] == corner ? 1 : 2;
}

int ConstrainedDelaunay::slotTowards(uint32_t cell, uint32_t neighbour) const {
    const auto& across = cells_[cell].across;
    return across[0] == neighbour ? 0 : across[1] == neighbour ? 1 : 2;
}

void ConstrainedDelaunay::setCell(uint32_t cell, std::array<uint32_t, 3> corners) {
    cells_[cell].corners = corners;
    for (const uint32_t corner : corners) cellAt_[corner] = cell;
}

// The points that edges use, on a grid whose steps are a power of two: round coordinates keep
// their straight lines.
void ConstrainedDelaunay::placePoints(std::span<const PlanePoint> points,
                                      std::span<const Edge> edges) {
    PlanePoint low = points[edges[0][0]], high = low;
    for (const Edge& edge : edges) {
        for (const uint32_t end : edge) {
            const PlanePoint p = points[end];
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
    }
    int exponent = 0;
    std::frexp(std::max({high.x - low.x, high.y - low.y, 1e-30}), &exponent);
    const double scale = std::ldexp(1.0, gridBits - exponent);

    const int64_t size = int64_t(1) << gridBits, margin = size / 4;
    points_.assign({{-margin, -margin},
                    {size + margin, -margin},
                    {size + margin, size + margin},
                    {-margin, size + margin}});
    numbers_.assign(points.size(), none);
    order_.clear();
    for (const Edge& edge : edges) {
        for (const uint32_t end : edge) {
            if (numbers_[end] != none) continue;
            numbers_[end] = uint32_t(points_.size());
            const GridPoint place = {std::llround((points[end].x - low.x) * scale),
                                     std::llround((points[end].y - low.y) * scale)};
            points_.push_back(place);
            order_.push_back({0, end});
        }
    }
    // In rounds that double in size, each sorted by place: any input comes out as fast as random
    // points do.
    if (order_.size() > 40) {
        for (auto& [key, end] : order_) {
            const GridPoint p = points_[numbers_[end]];
            uint32_t hash = end * 0x9E3779B1u;
            hash ^= hash >> 15;
            uint64_t round = 15;
            for (; round > 0 && (hash & 1); hash >>= 1) --round;
            key = round << 60 | (spreadBits(uint64_t(p.x)) | spreadBits(uint64_t(p.y)) << 1);
        }
        std::sort(order_.begin(), order_.end());
    }
}

void ConstrainedDelaunay::insertPoint(uint32_t given) {
    const uint32_t point = numbers_[given];
    uint32_t cell = lastCell_;
    for (bool moved = true; moved;) {
        moved = false;
        const Cell& at = cells_[cell];
        for (int i = 0; i < 3 && !moved; ++i) {
            if (turn(at.corners[(i + 1) % 3], at.corners[(i + 2) % 3], point) >= 0) continue;
            cell = at.across[i];
            moved = true;
        }
    }
    const Cell old = cells_[cell];
    for (const uint32_t corner : old.corners) {
        if (points_[corner].x != points_[point].x || points_[corner].y != points_[point].y)
            continue;
        hasTwins_ = true;
        return;
    }
    const std::array<uint32_t, 3> parts{cell, uint32_t(cells_.size()), uint32_t(cells_.size()) + 1};
    cells_.resize(cells_.size() + 2);
    for (int i = 0; i < 3; ++i) {
        setCell(parts[i], {point, old.corners[(i + 1) % 3], old.corners[(i + 2) % 3]});
        cells_[parts[i]].across = {old.across[i], parts[(i + 1) % 3], parts[(i + 2) % 3]};
        if (old.across[i] != none)
            cells_[old.across[i]].across[slotTowards(old.across[i], cell)] = parts[i];
        stack_.push_back(parts[i]);
    }
    makeDelaunay(point);
    lastCell_ = cellAt_[point];
}

// Turns the edges opposite the new point until no circle holds another point. A cell without area,
// from a point on an edge, goes the same way.
void ConstrainedDelaunay::makeDelaunay(uint32_t point) {
    while (!stack_.empty()) {
        const uint32_t cell = stack_.back();
        stack_.pop_back();
        const int i = slotOf(cell, point);
        const uint32_t other = cells_[cell].across[i];
        if (other == none) continue;
        const int j = slotTowards(other, cell);
        const Cell c = cells_[cell], o = cells_[other];
        const uint32_t a = c.corners[(i + 1) % 3], b = c.corners[(i + 2) % 3], d = o.corners[j];
        if (!isInCircle(point, a, b, d)) continue;

        const uint32_t acrossAd = o.across[(j + 1) % 3], acrossDb = o.across[(j + 2) % 3];
        const uint32_t acrossBp = c.across[(i + 1) % 3], acrossPa = c.across[(i + 2) % 3];
        setCell(cell, {point, a, d});
        cells_[cell].across = {acrossAd, other, acrossPa};
        setCell(other, {point, d, b});
        cells_[other].across = {acrossDb, acrossBp, cell};
        if (acrossAd != none) cells_[acrossAd].across[slotTowards(acrossAd, other)] = cell;
        if (acrossBp != none) cells_[acrossBp].across[slotTowards(acrossBp, cell)] = other;
        stack_.push_back(cell);
        stack_.push_back(other);
    }
}

bool ConstrainedDelaunay::insertEdge(uint32_t a, uint32_t b) {
    if (a == b) return false;
    // Around a to the cell that holds b, or through which the way to b leaves.
    uint32_t cell = cellAt_[a];
    int i = slotOf(cell, a);
    uint32_t x = 0, y = 0;
    for (;; cell = cells_[cell].across[(i + 1) % 3], i = slotOf(cell, a)) {
        const Cell& at = cells_[cell];
        x = at.corners[(i + 1) % 3];
        y = at.corners[(i + 2) % 3];
        if (x == b) {
            const uint32_t other = at.across[(i + 2) % 3];
            Side& side = cells_[cell].sides[(i + 2) % 3];
            if (side != free) return false;
            side = inner;
            cells_[other].sides[slotTowards(other, cell)] = outer;
            return true;
        }
        const int64_t fromX = turn(a, x, b), toY = turn(a, b, y);
        if (fromX > 0 && toY > 0) break;
        const GridPoint from = points_[a], to = points_[b], on = points_[x];
        const bool isAhead =
            (to.x - from.x) * (on.x - from.x) + (to.y - from.y) * (on.y - from.y) > 0;
        if (fromX == 0 && isAhead) return false;
    }
    crossed_.assign(1, cell);
    right_.assign(1, x);
    left_.assign(1, y);
    for (uint32_t d = none; d != b;) {
        const int towards = 3 - slotOf(cell, x) - slotOf(cell, y);
        if (cells_[cell].sides[towards] != free) return false;
        const uint32_t next = cells_[cell].across[towards];
        d = cells_[next].corners[slotTowards(next, cell)];
        cell = next;
        crossed_.push_back(cell);
        if (d == b) break;
        const int64_t side = turn(a, b, d);
        if (side == 0) return false;
        (side > 0 ? left_ : right_).push_back(d);
        (side > 0 ? y : x) = d;
    }

    // The edges around the crossed cells, as their other cells see them.
    rim_.clear();
    rimSides_.clear();
    for (const uint32_t c : crossed_) state_[c] = 1;
    for (const uint32_t c : crossed_) {
        for (int k = 0; k < 3; ++k) {
            const Cell& at = cells_[c];
            const uint32_t from = at.corners[(k + 1) % 3], to = at.corners[(k + 2) % 3];
            if (at.sides[k] != free) rimSides_.push_back({{from, to}, at.sides[k]});
            const uint32_t other = at.across[k];
            if (other == none || state_[other]) continue;
            rim_.push_back({edgeKey(from, to), other, uint32_t(slotTowards(other, c))});
        }
    }
    for (const uint32_t c : crossed_) {
        state_[c] = 0;
        cells_[c].sides = {};
    }
    reused_ = 0;
    fillBesideEdge(a, b, left_);
    std::reverse(right_.begin(), right_.end());
    fillBesideEdge(b, a, right_);
    linkCavity();
    return insertEdge(a, b); // it lies between two cells now, whose sides are marked there
}

// Triangles between the edge and the chain of points on its left, which runs from a to b.
void ConstrainedDelaunay::fillBesideEdge(uint32_t a, uint32_t b,
                                         const std::vector<uint32_t>& chain) {
    struct Part {
        uint32_t a, b;
        size_t first, last;
    };
    std::vector<Part> parts{{a, b, 0, chain.size()}};
    while (!parts.empty()) {
        const Part part = parts.back();
        parts.pop_back();
        if (part.first == part.last) continue;
        size_t best = part.first;
        for (size_t i = part.first + 1; i < part.last; ++i)
            if (isInCircle(part.a, part.b, chain[best], chain[i])) best = i;
        const uint32_t cell = crossed_[reused_++];
        setCell(cell, {part.a, part.b, chain[best]});
        for (uint32_t slot = 0; slot < 3; ++slot) {
            const auto& corners = cells_[cell].corners;
            rim_.push_back({edgeKey(corners[(slot + 1) % 3], corners[(slot + 2) % 3]), cell, slot});
        }
        parts.push_back({part.a, chain[best], part.first, best});
        parts.push_back({chain[best], part.b, best + 1, part.last});
    }
}

void ConstrainedDelaunay::linkCavity() {
    std::sort(rim_.begin(), rim_.end(),
              [](const CellEdge& a, const CellEdge& b) { return a.key < b.key; });
    for (size_t i = 0; i < rim_.size(); ++i) {
        const CellEdge& edge = rim_[i];
        if (i + 1 == rim_.size() || rim_[i + 1].key != edge.key) { // an edge of the frame
            cells_[edge.cell].across[edge.slot] = none;
            continue;
        }
        const CellEdge& same = rim_[++i];
        cells_[edge.cell].across[edge.slot] = same.cell;
        cells_[same.cell].across[same.slot] = edge.cell;
    }
    for (const auto& [edge, side] : rimSides_) {
        for (const uint32_t cell : crossed_) {
            for (int k = 0; k < 3; ++k) {
                const auto& corners = cells_[cell].corners;
                if (corners[(k + 1) % 3] == edge[0] && corners[(k + 2) % 3] == edge[1])
                    cells_[cell].sides[k] = side;
            }
        }
    }
}

// Marks the cells inside with 2. The frame lies outside; every given edge changes sides.
bool ConstrainedDelaunay::findInside() {
    state_.assign(cells_.size(), 0);
    stack_.assign(1, cellAt_[0]);
    state_[cellAt_[0]] = 1;
    while (!stack_.empty()) {
        const uint32_t cell = stack_.back();
        stack_.pop_back();
        const uint8_t here = state_[cell];
        for (int k = 0; k < 3; ++k) {
            const Side side = cells_[cell].sides[k];
            if (side != free && (side == inner) != (here == 2)) return false;
            const uint32_t other = cells_[cell].across[k];
            if (other == none) continue;
            const uint8_t there = side == free ? here : uint8_t(3 - here);
            if (state_[other] == 0) {
                state_[other] = there;
                stack_.push_back(other);
            } else if (state_[other] != there) {
                return false;
            }
        }
    }
    return true;
}

bool ConstrainedDelaunay::fill(std::span<const PlanePoint> points, std::span<const Edge> edges,
                               std::vector<Triangle>& triangles) {
    if (edges.size() < 3) return edges.empty();
    placePoints(points, edges);
    cells_.assign(2, {});
    cellAt_.assign(points_.size(), 0);
    setCell(0, {0, 1, 2});
    setCell(1, {0, 2, 3});
    cells_[0].across = {none, 1, none};
    cells_[1].across = {none, none, 0};
    lastCell_ = 0;
    hasTwins_ = false;
    stack_.clear();
    const size_t placed = order_.size();
    for (const auto& [key, given] : order_) insertPoint(given);
    if (hasTwins_) return false;

    state_.assign(cells_.size(), 0);
    for (const Edge& edge : edges)
        if (!insertEdge(numbers_[edge[0]], numbers_[edge[1]])) return false;
    if (!findInside()) return false;

    // Back to the numbers of the caller.
    std::vector<uint32_t> given(points_.size());
    for (size_t i = placed; i-- > 0;) given[numbers_[order_[i].second]] = order_[i].second;
    for (uint32_t cell = 0; cell < cells_.size(); ++cell) {
        if (state_[cell] != 2) continue;
        const auto& [a, b, c] = cells_[cell].corners;
        triangles.push_back({given[a], given[b], given[c]});
    }
    return true;
}

} // namespace korvane
