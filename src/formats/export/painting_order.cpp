#include "formats/export/painting_order.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <queue>
#include <span>
#include <tuple>

#include "formats/export/cut_polygon.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr double leastArea = 0.01; // of a pixel; nobody sees less
constexpr double sameDepth = 1e-5; // as a part of the depth

// Twice the area, positive or negative by the side of the line a, b on which c lies.
double areaOf(Point3 a, Point3 b, Point3 c) {
    return (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
}

struct Facet {
    std::array<Point3, 3> corners;
    double area;
    double left, right, top, bottom; // within the picture
    double nearness, perX, perY;     // 1 / depth changes evenly over the picture

    Facet(const ScreenTriangle& triangle, PictureSize size) {
        for (size_t k = 0; k < 3; ++k)
            corners[k] = {triangle.corners[k].x, triangle.corners[k].y, 0};
        const auto& [a, b, c] = corners;
        area = areaOf(a, b, c);
        std::tie(left, right) = std::minmax({a.x, b.x, c.x});
        std::tie(top, bottom) = std::minmax({a.y, b.y, c.y});
        left = std::max(left, 0.0), right = std::min(right, double(size.width));
        top = std::max(top, 0.0), bottom = std::min(bottom, double(size.height));

        const auto [depthA, depthB, depthC] = triangle.depths;
        nearness = 1.0 / depthA;
        const double toB = 1.0 / depthB - nearness, toC = 1.0 / depthC - nearness;
        perX = (toB * (c.y - a.y) - toC * (b.y - a.y)) / area;
        perY = (toC * (b.x - a.x) - toB * (c.x - a.x)) / area;
    }

    double nearnessAt(Point3 p) const {
        return nearness + (p.x - corners[0].x) * perX + (p.y - corners[0].y) * perY;
    }

    // Positive on the inner side of an edge.
    double heightAbove(size_t edge, Point3 p) const {
        return areaOf(corners[edge], corners[(edge + 1) % 3], p) * area;
    }

    bool hasEdgeBefore(const Facet& other) const {
        const auto isBefore = [&](size_t edge) {
            return heightAbove(edge, other.corners[0]) <= 0 &&
                   heightAbove(edge, other.corners[1]) <= 0 &&
                   heightAbove(edge, other.corners[2]) <= 0;
        };
        return isBefore(0) || isBefore(1) || isBefore(2);
    }
};

// The part of the picture that both cover.
CutPolygon sharedPart(const Facet& a, const Facet& b) {
    CutPolygon part(a.corners[0], a.corners[1], a.corners[2]);
    for (size_t k = 0; k < 3; ++k) cut(part, [&](Point3 p) { return b.heightAbove(k, p); });
    cut(part, [&](Point3 p) { return p.x - b.left; });
    cut(part, [&](Point3 p) { return b.right - p.x; });
    cut(part, [&](Point3 p) { return p.y - b.top; });
    cut(part, [&](Point3 p) { return b.bottom - p.y; });
    return part;
}

enum class Covering { none, first, second };

// Which of the two stands before the other.
Covering findCovering(const Facet& a, const Facet& b) {
    if (a.hasEdgeBefore(b) || b.hasEdgeBefore(a)) return Covering::none;
    const CutPolygon part = sharedPart(a, b);
    double area = 0;
    Point3 sum;
    for (size_t k = 0; k < part.count(); ++k) {
        sum = sum + part[k];
        if (k > 1) area += std::abs(areaOf(part[0], part[k - 1], part[k]));
    }
    if (area < 2 * leastArea) return Covering::none;
    const Point3 middle = sum * (1 / double(part.count()));
    const double ofA = a.nearnessAt(middle), ofB = b.nearnessAt(middle);
    if (std::abs(ofA - ofB) <= sameDepth * std::max(ofA, ofB)) return Covering::none;
    return ofA > ofB ? Covering::first : Covering::second;
}

struct Pair {
    uint32_t earlier, later;
};

// The picture in cells, each of which knows the facets that may reach into it. There are about as
// many as facets, up to those that nobody could see.
class FacetGrid {
public:
    FacetGrid(const std::vector<Facet>& facets, PictureSize size)
        : facets_(facets), perSide_(std::clamp(int(std::sqrt(double(facets.size()) / 4)), 1, 256)),
          perX_(perSide_ / std::max<double>(size.width, 1)),
          perY_(perSide_ / std::max<double>(size.height, 1)), cells_(perSide_ * perSide_) {
        for (uint32_t i = 0; i < facets.size(); ++i) {
            const Facet& f = facets[i];
            for (int y = cellOf(f.top, perY_); y <= cellOf(f.bottom, perY_); ++y)
                for (int x = cellOf(f.left, perX_); x <= cellOf(f.right, perX_); ++x)
                    cells_[y * perSide_ + x].push_back(
                        {float(f.left), float(f.right), float(f.top), float(f.bottom), i});
        }
    }

    size_t cellCount() const { return cells_.size(); }

    // Those of which one must be painted before the other. Each is found in one cell only.
    std::vector<Pair> pairsIn(size_t cell) const {
        std::vector<Pair> pairs;
        const std::vector<Extent>& extents = cells_[cell];
        for (size_t i = 0; i < extents.size(); ++i) {
            const Extent& a = extents[i];
            for (size_t k = i + 1; k < extents.size(); ++k) {
                const Extent& b = extents[k];
                const float left = std::max(a.left, b.left), top = std::max(a.top, b.top);
                if (left >= std::min(a.right, b.right) || top >= std::min(a.bottom, b.bottom) ||
                    size_t(cellOf(top, perY_) * perSide_ + cellOf(left, perX_)) != cell)
                    continue;
                const auto [first, second] =
                    a.left <= b.left ? std::pair(a.facet, b.facet) : std::pair(b.facet, a.facet);
                const Covering covering = findCovering(facets_[first], facets_[second]);
                if (covering == Covering::first) pairs.push_back({second, first});
                if (covering == Covering::second) pairs.push_back({first, second});
            }
        }
        return pairs;
    }

private:
    struct Extent { // most pairs are told apart by these alone
        float left, right, top, bottom;
        uint32_t facet;
    };

    int cellOf(double place, double perPixel) const {
        return std::clamp(int(place * perPixel), 0, perSide_ - 1);
    }

    const std::vector<Facet>& facets_;
    int perSide_;
    double perX_, perY_;
    std::vector<std::vector<Extent>> cells_;
};

// For each facet, those that must be painted after it.
class LaterOnes {
public:
    LaterOnes(const std::vector<Facet>& facets, PictureSize size) : ends_(facets.size() + 1) {
        const FacetGrid grid(facets, size);
        std::vector<std::vector<Pair>> pairs(grid.cellCount());
        constexpr size_t grain = 64;
        parallelForRanges(pairs.size(), grain, [&](size_t cell, size_t end) {
            for (; cell < end; ++cell) pairs[cell] = grid.pairsIn(cell);
        });
        for (const auto& some : pairs)
            for (const Pair& pair : some) ++ends_[pair.earlier];
        std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
        later_.resize(ends_.back());
        for (const auto& some : pairs)
            for (const Pair& pair : some) later_[--ends_[pair.earlier]] = pair.later;
    }

    std::span<const uint32_t> all() const { return later_; }
    std::span<const uint32_t> of(uint32_t facet) const {
        return all().subspan(ends_[facet], ends_[facet + 1] - ends_[facet]);
    }

private:
    std::vector<size_t> ends_; // of their part in `later_`; once that is filled, the beginnings
    std::vector<uint32_t> later_;
};

} // namespace

ScreenTriangles inPaintingOrder(ScreenTriangles triangles, PictureSize size) {
    std::ranges::stable_sort(triangles, std::greater(), [](const ScreenTriangle& triangle) {
        return std::ranges::max(triangle.depths);
    });
    std::vector<Facet> facets;
    facets.reserve(triangles.size());
    for (const ScreenTriangle& triangle : triangles) facets.emplace_back(triangle, size);

    const LaterOnes later(facets, size);
    std::vector<uint32_t> waitsFor(triangles.size());
    for (const uint32_t i : later.all()) ++waitsFor[i];

    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> ready;
    for (uint32_t i = 0; i < waitsFor.size(); ++i)
        if (waitsFor[i] == 0) ready.push(i);
    ScreenTriangles ordered;
    ordered.reserve(triangles.size());
    std::vector<bool> isPainted(triangles.size());
    for (uint32_t farthest = 0; ordered.size() < triangles.size();) {
        while (isPainted[farthest]) ++farthest;
        const uint32_t next = ready.empty() ? farthest : ready.top(); // else they wait in a ring
        if (!ready.empty()) ready.pop();
        if (isPainted[next]) continue;
        isPainted[next] = true;
        ordered.push_back(triangles[next]);
        for (const uint32_t i : later.of(next))
            if (--waitsFor[i] == 0) ready.push(i);
    }
    return ordered;
}

} // namespace korvane
