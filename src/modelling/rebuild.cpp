#include "modelling/rebuild.h"

#include <algorithm>

#include "core/boundary.h"
#include "core/normals.h"
#include "core/precision.h"
#include "modelling/constrained_delaunay.h"
#include "modelling/face_mapping.h"
#include "modelling/flat_regions.h"
#include "modelling/plane_axes.h"
#include "modelling/point3.h"

namespace korvane {
namespace {

using Edge = ConstrainedDelaunay::Edge;

constexpr uint32_t none = ~0u;

double distanceToSegment(Point3 p, Point3 a, Point3 b) {
    const Point3 along = b - a;
    const double squared = dotPoint3(along, along);
    const double place = squared > 0 ? dotPoint3(p - a, along) / squared : 0;
    return lengthPoint3(p - mixPoint3(a, b, std::clamp(place, 0.0, 1.0)));
}

// The points that all regions can do without: those on a straight run between the same two
// neighbours in every region that has them on its boundary.
class StraightRuns {
public:
    StraightRuns(std::vector<Point3> places, const std::vector<std::vector<Edge>>& boundaries)
        : places_(std::move(places)), links_(places_.size()), isDropped_(places_.size()) {
        for (const auto& boundary : boundaries) {
            for (const auto& [a, b] : boundary) {
                link(a, b);
                link(b, a);
            }
        }
        std::vector<Run> runs(places_.size());
        for (uint32_t i = 0; i < places_.size(); ++i) runs[i].ends = links_[i].ends;
        for (uint32_t i = 0; i < places_.size(); ++i) {
            const Links& at = links_[i];
            if (at.count != 2) continue;
            const auto [a, b] = runs[i].ends;
            if (a == b) continue;
            const double length = lengthPoint3(places_[a] - places_[b]);
            const double off = distanceToSegment(places_[i], places_[a], places_[b]) +
                               std::max(runs[i].slack[0], runs[i].slack[1]);
            if (!(off <= 2 * precision.weldEpsilon + 5e-7 * length)) continue;
            isDropped_[i] = true;
            for (const auto& [end, other] : {std::pair(a, b), std::pair(b, a)}) {
                const int k = runs[end].ends[0] == i ? 0 : 1;
                if (runs[end].ends[k] != i) continue; // a corner, which has no run
                runs[end].ends[k] = other;
                runs[end].slack[k] = off;
            }
        }
    }

    bool isDropped(uint32_t point) const { return isDropped_[point]; }

    // Returns whether it was dropped.
    bool restore(uint32_t point) {
        const bool wasDropped = isDropped_[point];
        isDropped_[point] = false;
        return wasDropped;
    }

    // The next point that stays after the edge from a to b.
    uint32_t endOfRun(uint32_t a, uint32_t b) const {
        while (isDropped_[b]) {
            const auto& ends = links_[b].ends;
            const uint32_t next = ends[0] == a ? ends[1] : ends[0];
            a = b;
            b = next;
        }
        return b;
    }

private:
    struct Links {
        std::array<uint32_t, 2> ends{none, none};
        uint32_t count = 0; // of different neighbours, as far as 3
    };

    struct Run {
        std::array<uint32_t, 2> ends{};
        std::array<double, 2> slack{}; // how far the dropped points between lie off the line
    };

    void link(uint32_t from, uint32_t to) {
        Links& at = links_[from];
        if (at.count > 2 || at.ends[0] == to || at.ends[1] == to) return;
        if (at.count < 2) at.ends[at.count] = to;
        ++at.count;
    }

    std::vector<Point3> places_;
    std::vector<Links> links_;
    std::vector<bool> isDropped_;
};

class Rebuilder {
public:
    Rebuilder(const Object& source, float tolerance, const RebuildOptions& options)
        : source_(source), mesh_(source, tolerance), options_(options),
          regions_(source, mesh_, options), places_(placesOf(source, mesh_)),
          boundaries_(findBoundaries()), runs_(places_, boundaries_),
          triangles_(regions_.regions.size()) {
        std::vector<uint32_t> pending(triangles_.size());
        for (uint32_t i = 0; i < pending.size(); ++i) pending[i] = i;
        // A region that keeps its own faces needs all points of its boundary, also from others.
        while (!pending.empty()) {
            std::vector<bool> isRestored(places_.size());
            bool hasRestored = false;
            for (const uint32_t region : pending) {
                if (fill(region)) continue;
                for (const auto& [a, b] : boundaries_[region]) {
                    if (!runs_.restore(a)) continue;
                    isRestored[a] = true;
                    hasRestored = true;
                }
            }
            pending.clear();
            for (uint32_t region = 0; hasRestored && region < triangles_.size(); ++region)
                for (const auto& [a, b] : boundaries_[region])
                    if (isRestored[a] && (pending.empty() || pending.back() != region))
                        pending.push_back(region);
        }
    }

    Object result() const;

private:
    static std::vector<Point3> placesOf(const Object& source, const JoinedMesh& mesh) {
        std::vector<Point3> places;
        places.reserve(mesh.vertexAt.size());
        for (const uint32_t vertex : mesh.vertexAt)
            places.push_back(toPoint3(source.vertices[vertex].localPosition));
        return places;
    }

    std::vector<std::vector<Edge>> findBoundaries() const {
        std::vector<std::vector<Edge>> boundaries(regions_.regions.size());
        std::vector<Triangle> faces;
        for (size_t i = 0; i < boundaries.size(); ++i) {
            faces.clear();
            for (const uint32_t face : regions_.regions[i].faces)
                faces.push_back(mesh_.faces[face]);
            if (faces.size() == 1) {
                const auto [a, b, c] = faces[0];
                boundaries[i] = {{a, b}, {b, c}, {c, a}};
                continue;
            }
            for (const EdgeEntry& edge : findBoundary(faces).open)
                boundaries[i].push_back({edge.a, edge.b});
        }
        return boundaries;
    }

    // False when the region keeps its own faces.
    bool fill(uint32_t region);

    const Object& source_;
    JoinedMesh mesh_;
    RebuildOptions options_;
    FlatRegions regions_;
    std::vector<Point3> places_;
    std::vector<std::vector<Edge>> boundaries_;
    StraightRuns runs_;
    std::vector<std::vector<Triangle>> triangles_; // of each region, of points
    ConstrainedDelaunay delaunay_;
};

bool Rebuilder::fill(uint32_t region) {
    std::vector<Triangle>& triangles = triangles_[region];
    triangles.clear();
    std::vector<Edge> edges;
    std::vector<uint32_t> points;
    for (const auto& [from, to] : boundaries_[region]) {
        if (runs_.isDropped(from)) continue;
        edges.push_back({from, runs_.endOfRun(from, to)});
        points.push_back(from);
    }
    if (edges.size() == 3 && edges[0][1] == edges[1][0] && edges[1][1] == edges[2][0]) {
        triangles.push_back({edges[0][0], edges[1][0], edges[2][0]});
        return true;
    }
    std::sort(points.begin(), points.end());
    points.erase(std::unique(points.begin(), points.end()), points.end());
    const auto [a, b, c] = mesh_.faces[regions_.regions[region].seed];
    const PlaneAxes axes(toVec3(crossPoint3(places_[c] - places_[a], places_[b] - places_[a])));
    std::vector<PlanePoint> places;
    for (const uint32_t point : points) places.push_back(axes.placeOf(places_[point]));
    for (Edge& edge : edges)
        for (uint32_t& end : edge)
            end = uint32_t(std::lower_bound(points.begin(), points.end(), end) - points.begin());
    if (delaunay_.fill(places, edges, ConstrainedDelaunay::Directions::obeyed, triangles)) {
        for (Triangle& triangle : triangles)
            for (uint32_t& corner : triangle) corner = points[corner];
        return true;
    }
    for (const uint32_t face : regions_.regions[region].faces)
        triangles.push_back(mesh_.faces[face]);
    return false;
}

Object Rebuilder::result() const {
    Object result;
    copyObjectState(source_, result);
    std::vector<uint32_t> newIndex(places_.size(), none);
    std::vector<uint32_t> corners(places_.size()); // a vertex of the region at each point
    std::vector<bool> isOnTexture(places_.size());
    for (uint32_t i = 0; i < triangles_.size(); ++i) {
        const FlatRegions::Region& region = regions_.regions[i];
        const Face& seed = source_.faces[mesh_.sources[region.seed]];
        // Points that only slivers bring lie on the texture like all others.
        for (const bool slivers : {true, false}) {
            for (const uint32_t face : region.faces) {
                if (regions_.isSliver[face] != slivers) continue;
                for (const uint32_t vertex : source_.faces[mesh_.sources[face]].indices) {
                    corners[mesh_.pointOf[vertex]] = vertex;
                    isOnTexture[mesh_.pointOf[vertex]] = !slivers;
                }
            }
        }
        const FaceMapping mapping(source_, seed);
        const uint32_t first = result.vertexCount();
        for (const Triangle& triangle : triangles_[i]) {
            Face face;
            face.texture = seed.texture;
            face.texture2 = seed.texture2;
            face.lightmap = seed.lightmap;
            face.selectMark = seed.selectMark;
            face.tag = options_.byTag ? seed.tag : 0;
            for (int k = 0; k < 3; ++k) {
                const uint32_t point = triangle[k];
                if (newIndex[point] == none || newIndex[point] < first) {
                    newIndex[point] = result.vertexCount();
                    const Vertex& known = source_.vertices[corners[point]];
                    Vertex vertex;
                    vertex.remapIndex = int32_t(corners[point]);
                    vertex.localPosition = toVec3(places_[point]);
                    const bool isKnown = isOnTexture[point];
                    vertex.uv = isKnown ? known.uv : mapping.uvAt(vertex.localPosition);
                    vertex.lightmapUv =
                        isKnown ? known.lightmapUv : mapping.lightmapUvAt(vertex.localPosition);
                    result.vertices.push_back(vertex);
                }
                face.indices[k] = newIndex[point];
            }
            result.faces.push_back(face);
        }
    }
    computeObjectNormals(result);
    return result;
}

Object rebuild(const Object& source, float tolerance, const RebuildOptions& options) {
    Object result = Rebuilder(source, tolerance, options).result();
    // Of an object smaller than the tolerances nothing would remain.
    return result.faces.empty() && !source.faces.empty() ? duplicateObject(source)
                                                         : std::move(result);
}

} // namespace

Object rebuildObjectMesh(const Object& source, const RebuildOptions& options) {
    return rebuild(source, 1e-3f * precision.weldEpsilon, options);
}

Object rebuildObjectMeshPerTag(const Object& source, uint32_t tagCount) {
    Object known = duplicateObject(source);
    std::erase_if(known.faces, [&](const Face& face) { return face.tag >= tagCount; });
    Object result = rebuildObjectMesh(known, {.byShapeAlone = false, .byTag = true});
    for (Face& face : result.faces) face.texture2 = 0;
    return result;
}

Object optimizeObject(const Object& source, const RebuildOptions& options) {
    return rebuild(source, precision.weldEpsilon, options);
}

} // namespace korvane
