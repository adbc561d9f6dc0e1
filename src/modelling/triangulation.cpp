#include "modelling/triangulation.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <mutex>
#include <utility>

#include "core/outline.h"
#include "core/precision.h"
#include "modelling/directed_edges.h"
#include "modelling/plane_axes.h"
#include "platform/files.h"

namespace korvane {
namespace {

using Edge = ConstrainedDelaunay::Edge;

struct FailedOutlines {
    std::mutex mutex;
    std::vector<std::vector<Point3>> outlines;
    bool isFirstWrite = true; // to the log of this run
};
FailedOutlines failed;

// The log begins anew with each run of the program.
void noteFailure(std::span<const Point3> positions, std::span<const uint32_t> points,
                 std::span<const Edge> edges) {
    constexpr size_t maxOutlines = 1000;
    std::vector<EdgeEntry> entries;
    for (const auto& [from, to] : edges) entries.push_back({from, to});
    const std::vector<Outline> figures = traceOutlines(entries);

    const std::lock_guard lock(failed.mutex);
    for (const Outline& figure : figures) {
        if (failed.outlines.size() >= maxOutlines) break;
        std::vector<Point3>& outline = failed.outlines.emplace_back();
        for (const uint32_t corner : figure) outline.push_back(positions[points[corner]]);
    }
    std::ofstream file(programFolder() + "/triangularisation.txt",
                       failed.isFirstWrite ? std::ios::trunc : std::ios::app);
    if (!file) return;
    failed.isFirstWrite = false;
    file << "BUG\nnbre figures:" << (figures.size() == 1 ? " " : "") << figures.size() << '\n';
}

// Where a corner of one outline lies on an edge, that edge ends and goes on there.
std::vector<Edge> splitAtCorners(std::span<const PlanePoint> places,
                                 const std::vector<Edge>& edges) {
    std::vector<Edge> split;
    std::vector<std::pair<double, uint32_t>> corners; // on the edge, by their way along it
    for (const auto& [from, to] : edges) {
        const PlanePoint a = places[from], b = places[to];
        const double x = b.x - a.x, y = b.y - a.y, length = std::hypot(x, y);
        corners.clear();
        for (uint32_t i = 0; i < places.size() && length > 0; ++i) {
            const double px = places[i].x - a.x, py = places[i].y - a.y;
            const double along = (px * x + py * y) / length, off = (px * y - py * x) / length;
            const double slack = precision.weldEpsilon +
                                 5e-7 * std::max(std::abs(places[i].x), std::abs(places[i].y));
            if (along > slack && along < length - slack && std::abs(off) <= slack)
                corners.push_back({along, i});
        }
        std::sort(corners.begin(), corners.end());
        uint32_t last = from;
        for (const auto& [along, corner] : corners)
            split.push_back({std::exchange(last, corner), corner});
        split.push_back({last, to});
    }
    cancelOpposites(split);
    return split;
}

} // namespace

bool triangulatePolygons(ConstrainedDelaunay& delaunay, std::span<const Point3> positions,
                         std::vector<Edge> edges, Vec3 normal, std::vector<Triangle>& triangles,
                         TouchingOutlines touching) {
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
    if (!delaunay.fill(places, edges, triangles) &&
        (touching == TouchingOutlines::refused ||
         !delaunay.fill(places, splitAtCorners(places, edges), triangles))) {
        noteFailure(positions, points, edges);
        return false;
    }
    for (Triangle& triangle : std::span(triangles).subspan(first))
        for (uint32_t& corner : triangle) corner = points[corner];
    return true;
}

void forgetFailedTriangulations() {
    const std::lock_guard lock(failed.mutex);
    failed.outlines.clear();
}

std::vector<std::vector<Point3>> failedTriangulationOutlines() {
    const std::lock_guard lock(failed.mutex);
    return failed.outlines;
}

std::vector<Triangle> triangulateOutline(std::span<const Vec3> positions, Outline outline,
                                         Vec3 normal) {
    cleanOutlineCollinear(outline, positions);
    std::vector<Triangle> triangles;
    if (outline.size() < 3) return triangles;
    std::vector<Point3> places;
    for (const Vec3 position : positions) places.push_back(toPoint3(position));
    std::vector<Edge> edges;
    for (size_t i = 0; i < outline.size(); ++i)
        edges.push_back({outline[i], outline[(i + 1) % outline.size()]});
    ConstrainedDelaunay delaunay;
    triangulatePolygons(delaunay, places, std::move(edges), normal, triangles);
    return triangles;
}

} // namespace korvane
