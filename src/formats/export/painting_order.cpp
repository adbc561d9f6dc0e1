#include "formats/export/painting_order.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <queue>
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
};

// The part of the picture that both cover.
CutPolygon sharedPart(const Facet& a, const Facet& b) {
    CutPolygon part{{a.corners[0], a.corners[1], a.corners[2]}, 3};
    for (size_t k = 0; k < 3; ++k)
        part = cut(part, [from = b.corners[k], to = b.corners[(k + 1) % 3], &b](Point3 p) {
            return areaOf(from, to, p) * b.area;
        });
    part = cut(part, [&](Point3 p) { return p.x - b.left; });
    part = cut(part, [&](Point3 p) { return b.right - p.x; });
    part = cut(part, [&](Point3 p) { return p.y - b.top; });
    return cut(part, [&](Point3 p) { return b.bottom - p.y; });
}

enum class Covering { none, first, second };

// Which of the two stands before the other.
Covering findCovering(const Facet& a, const Facet& b) {
    if (a.bottom <= b.top || b.bottom <= a.top) return Covering::none;
    const CutPolygon part = sharedPart(a, b);
    double area = 0;
    Point3 sum;
    for (size_t k = 0; k < part.count; ++k) {
        sum = sum + part.corners[k];
        if (k > 1) area += std::abs(areaOf(part.corners[0], part.corners[k - 1], part.corners[k]));
    }
    if (area < 2 * leastArea) return Covering::none;
    const Point3 middle = sum * (1 / double(part.count));
    const double ofA = a.nearnessAt(middle), ofB = b.nearnessAt(middle);
    if (std::abs(ofA - ofB) <= sameDepth * std::max(ofA, ofB)) return Covering::none;
    return ofA > ofB ? Covering::first : Covering::second;
}

// For each facet, those that must be painted after it.
std::vector<std::vector<uint32_t>> findLaterOnes(const std::vector<Facet>& facets) {
    std::vector<uint32_t> byLeft(facets.size());
    for (uint32_t i = 0; i < byLeft.size(); ++i) byLeft[i] = i;
    std::ranges::sort(byLeft, {}, [&](uint32_t i) { return facets[i].left; });

    struct Pair {
        uint32_t earlier, later;
    };
    std::vector<std::vector<Pair>> pairs(facets.size());
    parallelFor(facets.size(), [&](size_t k) {
        const uint32_t a = byLeft[k];
        for (size_t other = k + 1; other < byLeft.size(); ++other) {
            const uint32_t b = byLeft[other];
            if (facets[b].left >= facets[a].right) break;
            const Covering covering = findCovering(facets[a], facets[b]);
            if (covering == Covering::first) pairs[k].push_back({b, a});
            if (covering == Covering::second) pairs[k].push_back({a, b});
        }
    });
    std::vector<std::vector<uint32_t>> later(facets.size());
    for (const auto& some : pairs)
        for (const auto& [earlier, after] : some) later[earlier].push_back(after);
    return later;
}

} // namespace

ScreenTriangles inPaintingOrder(ScreenTriangles triangles, PictureSize size) {
    std::ranges::stable_sort(triangles, std::greater(), [](const ScreenTriangle& triangle) {
        return std::ranges::max(triangle.depths);
    });
    std::vector<Facet> facets;
    for (const ScreenTriangle& triangle : triangles) facets.emplace_back(triangle, size);

    const std::vector<std::vector<uint32_t>> later = findLaterOnes(facets);
    std::vector<uint32_t> waitsFor(triangles.size());
    for (const auto& some : later)
        for (const uint32_t i : some) ++waitsFor[i];

    std::priority_queue<uint32_t, std::vector<uint32_t>, std::greater<>> ready;
    for (uint32_t i = 0; i < waitsFor.size(); ++i)
        if (waitsFor[i] == 0) ready.push(i);
    ScreenTriangles ordered;
    std::vector<bool> isPainted(triangles.size());
    for (uint32_t farthest = 0; ordered.size() < triangles.size();) {
        while (isPainted[farthest]) ++farthest;
        const uint32_t next = ready.empty() ? farthest : ready.top(); // else they wait in a ring
        if (!ready.empty()) ready.pop();
        if (isPainted[next]) continue;
        isPainted[next] = true;
        ordered.push_back(triangles[next]);
        for (const uint32_t i : later[next])
            if (--waitsFor[i] == 0) ready.push(i);
    }
    return ordered;
}

} // namespace korvane
