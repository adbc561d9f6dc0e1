#include "core/outline.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {
namespace {

// In double: with sides of some hundred units, the limit of a straight run rounds to 1 in single
// precision, and no point would ever lie on one.
struct Sides {
    Sides(Vec3 previous, Vec3 point, Vec3 next) {
        const Point3 u = toPoint3(previous) - toPoint3(point);
        const Point3 w = toPoint3(next) - toPoint3(point);
        toPrevious = lengthPoint3(u);
        toNext = lengthPoint3(w);
        cosine = dotPoint3(u, w) / (toPrevious * toNext);
    }

    bool isRepeated() const { return toNext < precision.distanceEpsilon; }

    // After a repeated point there is no cosine; the point stays, its twin goes.
    bool isBeyondLimit(double value) const {
        return toPrevious > 0 && value > 1 - precision.weldEpsilon / (toPrevious + toNext);
    }

    double toPrevious, toNext, cosine;
};

// One walk around the outline. A removed point is gone for the points after it.
template <class Goes>
void removePoints(Outline& outline, std::span<const Vec3> positions, Goes goes) {
    size_t kept = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const uint32_t previous = kept > 0 ? outline[kept - 1] : outline.back();
        const uint32_t next = i + 1 < outline.size() ? outline[i + 1] : outline[kept > 0 ? 0 : i];
        if (!goes(Sides(positions[previous], positions[outline[i]], positions[next])))
            outline[kept++] = outline[i];
    }
    outline.resize(kept);
}

} // namespace

std::vector<Outline> traceOutlines(std::span<const EdgeEntry> openEdges) {
    constexpr uint32_t none = ~0u;
    std::vector<uint32_t> byStart(openEdges.size());
    std::iota(byStart.begin(), byStart.end(), 0u);
    std::stable_sort(byStart.begin(), byStart.end(),
                     [&](uint32_t i, uint32_t j) { return openEdges[i].a < openEdges[j].a; });
    std::vector<bool> isUsed(openEdges.size());
    const auto firstFrom = [&](uint32_t vertex) {
        auto edge = std::partition_point(byStart.begin(), byStart.end(),
                                         [&](uint32_t i) { return openEdges[i].a < vertex; });
        while (edge != byStart.end() && isUsed[*edge]) ++edge;
        return edge != byStart.end() && openEdges[*edge].a == vertex ? *edge : none;
    };

    std::vector<Outline> outlines;
    for (uint32_t first = 0; first < openEdges.size(); ++first) {
        if (isUsed[first]) continue;
        Outline outline;
        uint32_t edge = first;
        do {
            outline.push_back(openEdges[edge].a);
            if (edge != first) isUsed[edge] = true;
            edge = firstFrom(openEdges[edge].b);
        } while (edge != first && edge != none);
        isUsed[first] = true;
        if (edge == first) outlines.push_back(std::move(outline));
    }
    return outlines;
}

void spliceHoleIntoOutline(Outline& outline, size_t position, const Outline& hole, size_t start) {
    Outline detour(hole.begin() + start, hole.end());
    detour.insert(detour.end(), hole.begin(), hole.begin() + start + 1);
    detour.push_back(outline[position]);
    outline.insert(outline.begin() + position + 1, detour.begin(), detour.end());
}

void cleanOutlineCollinear(Outline& outline, std::span<const Vec3> positions) {
    removePoints(outline, positions, [](const Sides& sides) {
        return sides.isRepeated() || sides.isBeyondLimit(std::abs(sides.cosine));
    });
}

void cleanOutlineSpikes(Outline& outline, std::span<const Vec3> positions) {
    removePoints(outline, positions, [](const Sides& sides) { return sides.isRepeated(); });
    removePoints(outline, positions, [](const Sides& sides) {
        return sides.isRepeated() || sides.isBeyondLimit(sides.cosine);
    });
}

} // namespace korvane
