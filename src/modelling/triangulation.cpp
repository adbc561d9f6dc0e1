#include "modelling/triangulation.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <mutex>
#include <utility>

#include "core/precision.h"
#include "modelling/constrained_delaunay.h"
#include "modelling/plane_axes.h"

namespace korvane {
namespace {

// In the current folder, anew with each run of the program.
void appendTriangulationLog(size_t figures) {
    static std::mutex mutex;
    static bool isFirstWrite = true;
    const std::lock_guard lock(mutex);
    std::ofstream file("triangularisation.txt", isFirstWrite ? std::ios::trunc : std::ios::app);
    if (!file) return;
    isFirstWrite = false;
    file << "BUG\nnbre figures:" << figures << '\n';
}

// An edge that the outlines use twice is a bridge to a hole, or two regions meet there.
void removeBridges(std::vector<ConstrainedDelaunay::Edge>& edges) {
    const auto keyOf = [](const ConstrainedDelaunay::Edge& edge) {
        return edgeKey(edge[0], edge[1]);
    };
    std::sort(edges.begin(), edges.end(),
              [&](const auto& a, const auto& b) { return keyOf(a) < keyOf(b); });
    size_t kept = 0;
    for (const auto& edge : edges) {
        if (kept > 0 && keyOf(edges[kept - 1]) == keyOf(edge))
            --kept;
        else
            edges[kept++] = edge;
    }
    edges.resize(kept);
}

// Where an outline touches another, the edge gets a corner there.
void splitEdgesAtPoints(std::vector<ConstrainedDelaunay::Edge>& edges,
                        std::span<const PlanePoint> places) {
    std::vector<uint32_t> points;
    for (const auto& edge : edges) points.insert(points.end(), edge.begin(), edge.end());
    std::sort(points.begin(), points.end());
    points.erase(std::unique(points.begin(), points.end()), points.end());

    const double slack = precision.weldEpsilon;
    std::vector<std::pair<double, uint32_t>> onEdge; // with their distances from its start
    for (const auto& [from, to] : std::exchange(edges, {})) {
        const double dx = places[to].x - places[from].x, dy = places[to].y - places[from].y;
        const double length = std::hypot(dx, dy);
        onEdge.clear();
        for (const uint32_t point : points) {
            const double x = places[point].x - places[from].x, y = places[point].y - places[from].y;
            const double along = (x * dx + y * dy) / length, beside = (x * dy - y * dx) / length;
            if (along > slack && along < length - slack && std::abs(beside) <= slack)
                onEdge.push_back({along, point});
        }
        std::sort(onEdge.begin(), onEdge.end());
        uint32_t last = from;
        for (const auto& [along, point] : onEdge)
            edges.push_back({std::exchange(last, point), point});
        edges.push_back({last, to});
    }
    removeBridges(edges);
}

} // namespace

Triangulation triangulatePolygons(std::span<const Vec3> positions,
                                  std::span<const Outline> outlines, Vec3 normal,
                                  StraightPoints straight) {
    const PlaneAxes axes(normal);
    std::vector<uint32_t> corners; // the points in use
    std::vector<PlanePoint> places;
    std::vector<ConstrainedDelaunay::Edge> edges;
    for (Outline outline : outlines) {
        if (straight == StraightPoints::drop) cleanOutlineCollinear(outline, positions);
        if (outline.size() < 3) continue;
        const uint32_t first = uint32_t(corners.size()), count = uint32_t(outline.size());
        for (uint32_t i = 0; i < count; ++i) edges.push_back({first + i, first + (i + 1) % count});
        corners.insert(corners.end(), outline.begin(), outline.end());
    }
    // Outlines may name a point more than once.
    std::vector<std::pair<uint32_t, uint32_t>> byPoint;
    for (uint32_t i = 0; i < corners.size(); ++i) byPoint.push_back({corners[i], i});
    std::sort(byPoint.begin(), byPoint.end());
    std::vector<uint32_t> numbers(corners.size());
    for (size_t i = 0; i < byPoint.size(); ++i) {
        const bool isNew = i == 0 || byPoint[i].first != byPoint[i - 1].first;
        numbers[byPoint[i].second] = isNew ? byPoint[i].second : numbers[byPoint[i - 1].second];
    }
    for (auto& edge : edges) edge = {numbers[edge[0]], numbers[edge[1]]};
    std::erase_if(edges, [](const auto& edge) { return edge[0] == edge[1]; });
    removeBridges(edges);
    for (const uint32_t corner : corners) places.push_back(axes.placeOf(positions[corner]));

    Triangulation result;
    ConstrainedDelaunay delaunay;
    const auto fill = [&] {
        return delaunay.fill(places, edges, ConstrainedDelaunay::Directions::ignored,
                             result.triangles);
    };
    if (!fill()) { // rare, so only then is every point tried against every edge
        splitEdgesAtPoints(edges, places);
        result.triangulationFailed = !fill();
    }
    if (result.triangulationFailed) appendTriangulationLog(outlines.size());
    for (Triangle& triangle : result.triangles)
        for (uint32_t& corner : triangle) corner = corners[corner];
    return result;
}

} // namespace korvane
