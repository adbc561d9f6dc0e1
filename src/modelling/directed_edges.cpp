#include "modelling/directed_edges.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace korvane {
namespace {

uint64_t scrambled(uint64_t number) {
    number = (number + 1) * 0x9E3779B97F4A7C15u;
    number = (number ^ number >> 30) * 0xBF58476D1CE4E5B9u;
    return number ^ number >> 27;
}

// The point that lies nearest beside an edge, within the slack. The way over it has two edges that
// are both shorter, so that one detour after the other comes to an end.
std::optional<uint32_t> findDetour(std::span<const PlanePoint> points,
                                   std::span<const uint32_t> corners, DirectedEdge edge,
                                   double slack) {
    const PlanePoint a = points[edge[0]], b = points[edge[1]];
    const double x = b.x - a.x, y = b.y - a.y, squared = x * x + y * y;
    double nearest = slack * std::sqrt(squared);
    std::optional<uint32_t> detour;
    for (const uint32_t corner : corners) {
        const PlanePoint p = points[corner];
        const double ax = p.x - a.x, ay = p.y - a.y, bx = p.x - b.x, by = p.y - b.y;
        const double off = std::abs(x * ay - y * ax);
        if (off >= nearest || ax * ax + ay * ay >= squared || bx * bx + by * by >= squared)
            continue;
        nearest = off;
        detour = corner;
    }
    return detour;
}

// Leads every edge over the corners beside it.
void leadOverCorners(std::span<const PlanePoint> points, std::vector<DirectedEdge>& edges,
                     double slack, std::vector<Triangle>& slivers) {
    std::vector<uint32_t> corners;
    for (const DirectedEdge& edge : edges) corners.push_back(edge[0]);
    std::vector<DirectedEdge> done;
    // The longest first: a thin loop is then used up by one sliver for each of its corners.
    const auto isShorter = [&](const DirectedEdge& e, const DirectedEdge& f) {
        const auto lengthOf = [&](const DirectedEdge& edge) {
            const PlanePoint a = points[edge[0]], b = points[edge[1]];
            return (b.x - a.x) * (b.x - a.x) + (b.y - a.y) * (b.y - a.y);
        };
        return std::pair(lengthOf(e), e) < std::pair(lengthOf(f), f);
    };
    std::sort(edges.begin(), edges.end(), isShorter);
    while (!edges.empty()) {
        const auto [a, b] = edges.back();
        edges.pop_back();
        const std::optional<uint32_t> over = findDetour(points, corners, {a, b}, slack);
        if (!over) {
            done.push_back({a, b});
            continue;
        }
        slivers.push_back({a, b, *over});
        for (const DirectedEdge& part : {DirectedEdge{a, *over}, DirectedEdge{*over, b}}) {
            const auto opposite =
                std::find(edges.begin(), edges.end(), DirectedEdge{part[1], part[0]});
            if (opposite != edges.end())
                edges.erase(opposite);
            else
                edges.insert(std::upper_bound(edges.begin(), edges.end(), part, isShorter), part);
        }
    }
    edges = std::move(done);
}

} // namespace

void cancelOpposites(std::vector<DirectedEdge>& edges) {
    std::erase_if(edges, [](const DirectedEdge& edge) { return edge[0] == edge[1]; });
    std::sort(edges.begin(), edges.end(), [](const DirectedEdge& a, const DirectedEdge& b) {
        return edgeKey(a[0], a[1]) < edgeKey(b[0], b[1]);
    });
    size_t kept = 0, group = 0;
    for (const DirectedEdge& edge : edges) {
        if (kept > group && edgeKey(edges[group][0], edges[group][1]) != edgeKey(edge[0], edge[1]))
            group = kept;
        if (kept > group && edges[kept - 1][0] != edge[0])
            --kept;
        else
            edges[kept++] = edge;
    }
    edges.resize(kept);
}

// Around a point within a surface the same neighbours come as go, so that their sum is 0.
std::vector<DirectedEdge> findOpenEdges(std::span<const Triangle> faces, size_t pointCount) {
    std::vector<uint64_t> balance(pointCount);
    for (const auto& [a, b, c] : faces) {
        const uint64_t ofA = scrambled(a), ofB = scrambled(b), ofC = scrambled(c);
        balance[a] += ofB - ofC;
        balance[b] += ofC - ofA;
        balance[c] += ofA - ofB;
    }
    std::vector<DirectedEdge> edges;
    for (const Triangle& corners : faces)
        for (int k = 0; k < 3; ++k)
            if (const uint32_t a = corners[k], b = corners[(k + 1) % 3]; balance[a] && balance[b])
                edges.push_back({a, b});
    cancelOpposites(edges);
    return edges;
}

bool fillFrayedOutline(ConstrainedDelaunay& delaunay, std::span<const PlanePoint> points,
                       std::vector<DirectedEdge> edges, double slack,
                       std::vector<Triangle>& triangles) {
    const auto fill = [&] { return edges.empty() || delaunay.fill(points, edges, triangles); };
    if (fill()) return true;
    const size_t before = triangles.size();
    for (const double share : {1.0 / 64, 1.0 / 8, 1.0}) { // no more slivers than it takes
        leadOverCorners(points, edges, share * slack, triangles);
        if (fill()) return true;
    }
    triangles.resize(before);
    return false;
}

} // namespace korvane
