#include "modelling/region_filler.h"

#include <algorithm>
#include <map>

#include "core/boundary.h"
#include "core/precision.h"
#include "modelling/box_tree.h"
#include "modelling/face_mapping.h"
#include "modelling/triangulation.h"

namespace korvane {
namespace {

constexpr uint32_t none = FilledMesh::noSource;

} // namespace

RegionFiller::RegionFiller(const Object& source, WeldedMesh mesh, const RebuildOptions& options,
                           const OpenBorders& borders)
    : source_(source), options_(options), mesh_(std::move(mesh)), regions_(source, mesh_, options),
      outlines_(regions_.count()), fillings_(regions_.count()) {
    places_.reserve(mesh_.vertexAt.size());
    for (const uint32_t vertex : mesh_.vertexAt)
        places_.push_back(toPoint3(source.vertices[vertex].localPosition));
    findOutlines();
    closeSeams(borders.continued);
    runs_.reset(places_.size());
    for (const auto& [a, b] : edges_) runs_.addEdge(a, b);
    runs_.dropPoints(places_, borders.staysThere, options.rounding());

    std::vector<uint32_t> pending(regions_.count());
    for (uint32_t i = 0; i < pending.size(); ++i) pending[i] = i;
    // A region that keeps its faces needs all points of its outline, also from its neighbours.
    for (bool isFirstRound = true; !pending.empty(); isFirstRound = false) {
        std::vector<uint32_t> restored;
        for (const uint32_t region : pending) {
            if (isFirstRound && options.onRegion) options.onRegion();
            if (fill(region)) continue;
            for (const auto& [a, b] : outlineOf(region))
                if (runs_.restore(a)) restored.push_back(a);
        }
        pending.clear();
        if (restored.empty()) break;
        std::sort(restored.begin(), restored.end());
        for (uint32_t region = 0; region < regions_.count(); ++region) {
            const auto outline = outlineOf(region);
            if (std::any_of(outline.begin(), outline.end(), [&](const Edge& edge) {
                    return std::binary_search(restored.begin(), restored.end(), edge[0]);
                }))
                pending.push_back(region);
        }
    }
}

void RegionFiller::findOutlines() {
    std::vector<Triangle> faces;
    for (uint32_t region = 0; region < regions_.count(); ++region) {
        const uint32_t first = uint32_t(edges_.size());
        faces.clear();
        for (const uint32_t face : regions_.facesOf(region)) faces.push_back(mesh_.faces[face]);
        if (faces.size() <= 4) { // most regions of a round shape
            for (const Triangle& corners : faces) {
                for (int k = 0; k < 3; ++k) {
                    const Edge edge{corners[k], corners[(k + 1) % 3]};
                    const auto reverse =
                        std::find(edges_.begin() + first, edges_.end(), Edge{edge[1], edge[0]});
                    if (reverse == edges_.end())
                        edges_.push_back(edge);
                    else
                        edges_.erase(reverse);
                }
            }
        } else {
            for (const EdgeEntry& edge : findBoundary(faces).open)
                edges_.push_back({edge.a, edge.b});
        }
        outlines_[region] = {first, uint32_t(edges_.size()) - first};
    }
}

// Where one side of a seam has a corner that the other side lacks, that side gets it too.
void RegionFiller::closeSeams(std::span<const Edge> continued) {
    std::vector<uint64_t> keys;
    for (const auto& [a, b] : continued) keys.push_back(edgeKey(a, b));
    std::sort(keys.begin(), keys.end());
    std::vector<EdgeEntry> open = regions_.openEdges();
    std::erase_if(open, [&](const EdgeEntry& edge) {
        return std::binary_search(keys.begin(), keys.end(), edgeKey(edge.a, edge.b));
    });
    if (open.empty()) return;
    const auto slackAt = [&](Point3 p) {
        return 2 * options_.rounding() +
               5e-7 * std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    };
    std::vector<Box3> boxes(open.size());
    std::vector<uint32_t> numbers(open.size()), corners;
    for (uint32_t i = 0; i < open.size(); ++i) {
        numbers[i] = i;
        corners.push_back(open[i].a);
        corners.push_back(open[i].b);
        for (const uint32_t end : {open[i].a, open[i].b})
            boxes[i].include(places_[end], slackAt(places_[end]));
    }
    const BoxTree tree(boxes, std::move(numbers));
    std::sort(corners.begin(), corners.end());
    corners.erase(std::unique(corners.begin(), corners.end()), corners.end());

    std::map<Edge, std::vector<std::pair<double, uint32_t>>> seams; // the corners on each edge
    for (const uint32_t corner : corners) {
        const Point3 p = places_[corner];
        Box3 box;
        box.include(p);
        tree.visitTouching(box, [&](uint32_t i) {
            const auto [a, b, mark] = open[i];
            if (corner == a || corner == b) return;
            const Point3 from = places_[a], along = places_[b] - from;
            const double length = lengthPoint3(along), slack = slackAt(p);
            const double place = dotPoint3(p - from, along) / length;
            if (!(place > slack && place < length - slack)) return;
            if (lengthPoint3(from + along * (place / length) - p) > slack) return;
            seams[{a, b}].push_back({place, corner});
        });
    }
    if (seams.empty()) return;
    std::vector<Edge> edges, changed;
    for (Outline& outline : outlines_) {
        changed.clear();
        for (uint32_t i = outline.first; i < outline.first + outline.count; ++i) {
            uint32_t last = edges_[i][0];
            if (const auto seam = seams.find(edges_[i]); seam != seams.end()) {
                std::sort(seam->second.begin(), seam->second.end());
                for (const auto& [place, corner] : seam->second) {
                    changed.push_back({last, corner});
                    last = corner;
                }
            }
            changed.push_back({last, edges_[i][1]});
        }
        // Around a sliver, an edge may now lead back over its neighbour.
        if (changed.size() > outline.count) cancelOpposites(changed);
        outline = {uint32_t(edges.size()), uint32_t(changed.size())};
        edges.insert(edges.end(), changed.begin(), changed.end());
    }
    edges_ = std::move(edges);
}

bool RegionFiller::fill(uint32_t region) {
    Filling& filling = fillings_[region];
    const auto outline = outlineOf(region);
    const auto faces = regions_.facesOf(region);
    const auto keepFaces = [&] {
        filling = {0, uint32_t(faces.size()), uint32_t(faces.size()) + 2, true};
    };
    const bool isDropped = std::any_of(outline.begin(), outline.end(),
                                       [&](const Edge& edge) { return runs_.isDropped(edge[0]); });
    // Triangles and quads are as simple as they can be.
    if (faces.size() <= 2 && outline.size() == faces.size() + 2 && !isDropped &&
        std::none_of(faces.begin(), faces.end(),
                     [&](uint32_t face) { return regions_.isSliver(face); })) {
        keepFaces();
        return true;
    }

    std::vector<Edge> edges;
    for (const auto& [from, to] : outline)
        if (!runs_.isDropped(from)) edges.push_back({from, runs_.endOfRun(from, to)});
    const auto [a, b, c] = mesh_.faces[regions_.seedOf(region)];
    const Vec3 normal = toVec3(crossPoint3(places_[c] - places_[a], places_[b] - places_[a]));
    const uint32_t first = uint32_t(triangles_.size()), cornerCount = uint32_t(edges.size());
    if (!triangulatePolygons(delaunay_, places_, std::move(edges), normal, triangles_,
                             TouchingOutlines::refused)) {
        keepFaces();
        filling.failed = true;
        return false;
    }
    filling = {first, uint32_t(triangles_.size()) - first, cornerCount, false};
    return true;
}

void RegionFiller::appendRegion(uint32_t region, FilledMesh& filled,
                                std::vector<uint32_t>& newIndex, std::vector<uint32_t>& corners,
                                std::vector<bool>& isOnTexture) const {
    Object& result = filled.object;
    const Face& seed = source_.faces[mesh_.sources[regions_.seedOf(region)]];
    const auto faces = regions_.facesOf(region);
    // Points that only slivers or the other side of a seam bring lie on the texture like all
    // others.
    const Filling& filling = fillings_[region];
    if (!filling.isOld)
        for (const Triangle& triangle : std::span(triangles_).subspan(filling.first, filling.count))
            for (const uint32_t point : triangle) corners[point] = none, isOnTexture[point] = false;
    for (const bool slivers : {true, false}) {
        for (const uint32_t face : faces) {
            if (regions_.isSliver(face) != slivers) continue;
            for (const uint32_t vertex : source_.faces[mesh_.sources[face]].indices) {
                corners[mesh_.pointOf[vertex]] = vertex;
                isOnTexture[mesh_.pointOf[vertex]] = !slivers;
            }
        }
    }
    Face like;
    like.texture = seed.texture;
    like.texture2 = seed.texture2;
    like.lightmap = seed.lightmap;
    like.selectMark = seed.selectMark;
    like.tag = options_.byTag ? seed.tag : 0;
    const uint32_t firstVertex = result.vertexCount();
    for (uint32_t i = 0; i < filling.count; ++i) {
        const Triangle& triangle =
            filling.isOld ? mesh_.faces[faces[i]] : triangles_[filling.first + i];
        result.faces.push_back(like);
        for (int k = 0; k < 3; ++k) {
            const uint32_t point = triangle[k];
            uint32_t& index = newIndex[point];
            if (index == none || index < firstVertex) {
                index = result.vertexCount();
                Vertex& vertex = result.vertices.emplace_back();
                filled.sources.push_back(corners[point]);
                vertex.localPosition = toVec3(places_[point]);
                if (isOnTexture[point]) {
                    vertex.uv = source_.vertices[corners[point]].uv;
                    vertex.lightmapUv = source_.vertices[corners[point]].lightmapUv;
                } else {
                    const FaceMapping mapping(source_, seed);
                    vertex.uv = mapping.uvAt(vertex.localPosition);
                    vertex.lightmapUv = mapping.lightmapUvAt(vertex.localPosition);
                }
            }
            result.faces.back().indices[k] = index;
        }
    }
}

bool RegionFiller::hasFailedRegions() const {
    return std::ranges::any_of(fillings_, &Filling::failed);
}

FilledMesh RegionFiller::result(uint32_t tag) const {
    const auto isAsked = [&](uint32_t region) {
        return tag == allTags || source_.faces[mesh_.sources[regions_.seedOf(region)]].tag == tag;
    };
    size_t vertexCount = 0, faceCount = 0;
    for (uint32_t region = 0; region < regions_.count(); ++region) {
        if (!isAsked(region)) continue;
        vertexCount += fillings_[region].vertexCount;
        faceCount += fillings_[region].count;
    }
    FilledMesh result;
    copyObjectState(source_, result.object);
    result.object.vertices.reserve(vertexCount);
    result.object.faces.reserve(faceCount);
    result.sources.reserve(vertexCount);
    std::vector<uint32_t> newIndex(places_.size(), none), corners(places_.size());
    std::vector<bool> isOnTexture(places_.size());
    for (uint32_t region = 0; region < regions_.count(); ++region)
        if (isAsked(region)) appendRegion(region, result, newIndex, corners, isOnTexture);
    return result;
}

} // namespace korvane
