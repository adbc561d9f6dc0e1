#include "modelling/triangulation.h"

#include <algorithm>
#include <fstream>
#include <mutex>

#include "core/outline.h"
#include "modelling/plane_axes.h"

namespace korvane {
namespace {

using Edge = ConstrainedDelaunay::Edge;

size_t countFigures(std::span<const Edge> edges) {
    std::vector<EdgeEntry> entries;
    for (const auto& [from, to] : edges) entries.push_back({from, to});
    return traceOutlines(entries).size();
}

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

} // namespace

bool triangulatePolygons(ConstrainedDelaunay& delaunay, std::span<const Point3> positions,
                         std::vector<Edge> edges, Vec3 normal, std::vector<Triangle>& triangles) {
    std::vector<uint32_t> points; // those in use, which are few among the positions
    for (const Edge& edge : edges) points.insert(points.end(), edge.begin(), edge.end());
    std::sort(points.begin(), points.end());
    points.erase(std::unique(points.begin(), points.end()), points.end());
    const PlaneAxes axes(normal);
    std::vector<PlanePoint> places;
    for (const uint32_t point : points) places.push_back(axes.placeOf(positions[point]));
    for (Edge& edge : edges)
        for (uint32_t& end : edge)
            end = uint32_t(std::lower_bound(points.begin(), points.end(), end) - points.begin());

    const size_t first = triangles.size();
    if (!delaunay.fill(places, edges, triangles)) {
        appendTriangulationLog(countFigures(edges));
        return false;
    }
    for (Triangle& triangle : std::span(triangles).subspan(first))
        for (uint32_t& corner : triangle) corner = points[corner];
    return true;
}

} // namespace korvane
