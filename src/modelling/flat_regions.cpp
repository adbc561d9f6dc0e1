#include "modelling/flat_regions.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "core/point3.h"
#include "core/precision.h"
#include "modelling/face_mapping.h"

namespace korvane {
namespace {

struct Shape {
    Point3 normal; // as long as the doubled area
    double longestSide = 0;
};

Shape shapeOf(Point3 a, Point3 b, Point3 c) {
    return {crossPoint3(c - a, b - a),
            std::max({lengthPoint3(b - a), lengthPoint3(c - b), lengthPoint3(a - c)})};
}

} // namespace

FlatRegions::FlatRegions(const Object& object, const WeldedMesh& mesh,
                         const RebuildOptions& options)
    : isSliver_(mesh.faces.size()) {
    const uint32_t faceCount = uint32_t(mesh.faces.size());
    std::vector<Point3> normals(faceCount);
    std::vector<Point3> places;
    places.reserve(mesh.vertexAt.size());
    for (const uint32_t vertex : mesh.vertexAt)
        places.push_back(toPoint3(object.vertices[vertex].localPosition));
    // The largest first; the bits of floats above 0 sort like their values.
    std::vector<uint64_t> seeds;
    seeds.reserve(faceCount);
    for (uint32_t face = 0; face < faceCount; ++face) {
        const auto [a, b, c] = mesh.faces[face];
        const auto [normal, side] = shapeOf(places[a], places[b], places[c]);
        const double area = lengthPoint3(normal);
        isSliver_[face] = area <= 2 * options.rounding() * side;
        normals[face] = normalizePoint3(normal);
        if (!isSliver_[face])
            seeds.push_back(uint64_t(~std::bit_cast<uint32_t>(float(area))) << 32 | face);
    }
    std::sort(seeds.begin(), seeds.end());

    const EdgeMap edges(mesh.faces);
    std::vector<bool> isTaken(faceCount);
    faces_.reserve(faceCount);
    for (const uint64_t key : seeds) {
        const uint32_t seed = uint32_t(key);
        if (isTaken[seed]) continue;
        isTaken[seed] = true;
        const Face& like = object.faces[mesh.sources[seed]];
        const Point3 normal = normals[seed], origin = places[mesh.faces[seed][0]];
        std::optional<FaceMapping> mapping;
        // Long walls are flat to the last digit of their coordinates only.
        const auto isInPlane = [&](uint32_t face) {
            for (const uint32_t corner : mesh.faces[face]) {
                const Point3 from = places[corner] - origin;
                const double slack = std::max(10.0 * precision.weldEpsilon, options.rounding()) +
                                     1e-6 * lengthPoint3(from);
                if (!(std::abs(dotPoint3(normal, from)) <= slack)) return false;
            }
            return true;
        };
        const auto belongs = [&](uint32_t face) {
            const Face& other = object.faces[mesh.sources[face]];
            if (options.byTag && other.tag != like.tag) return false;
            if (isSliver_[face]) return isInPlane(face);
            if (!(dotPoint3(normal, normals[face]) > 1 - precisionEpsilons.distanceEpsilon))
                return false;
            if (!isInPlane(face)) return false;
            if (options.byShapeAlone) return true;
            if (!hasSameMaterial(like, other)) return false;
            if (!mapping) mapping.emplace(object, like);
            return mapping->isContinuedOn(object, other);
        };
        const uint32_t first = uint32_t(faces_.size());
        faces_.push_back(seed);
        for (uint32_t i = first; i < faces_.size(); ++i) {
            for (int k = 0; k < 3; ++k) {
                const int32_t neighbour = edges.faceAcross(faces_[i], k);
                if (neighbour < 0) {
                    const Triangle& corners = mesh.faces[faces_[i]];
                    openEdges_.push_back({corners[k], corners[(k + 1) % 3]});
                    continue;
                }
                if (isTaken[neighbour] || !belongs(uint32_t(neighbour))) continue;
                isTaken[neighbour] = true;
                faces_.push_back(uint32_t(neighbour));
            }
        }
        std::sort(faces_.begin() + first, faces_.end());
        regions_.push_back({seed, first, uint32_t(faces_.size()) - first});
    }
    // Without a sliver that no neighbour took, the mesh would have a new border.
    for (uint32_t face = 0; face < faceCount && options.keepsBorders; ++face) {
        if (isTaken[face]) continue;
        isSliver_[face] = false;
        regions_.push_back({face, uint32_t(faces_.size()), 1});
        faces_.push_back(face);
    }
    std::sort(regions_.begin(), regions_.end(),
              [&](const Region& a, const Region& b) { return faces_[a.first] < faces_[b.first]; });
}

} // namespace korvane
